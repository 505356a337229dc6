/*
 * Joins real chat and screenshot stores on one data folder with a Studio client that runs the
 * given program, so that tests work on actual files. Memory is on unless the caller passes another
 * check, and library lookups answer with a fixed text.
 */
import { createAgentCore } from '../agent/core.ts'
import { createChatStore } from '../chats/chat-store.ts'
import { createScreenshotStore } from '../stores/screenshots.ts'
import { createStudioClient } from '../studio/client.ts'

/** An agent core with a Studio, but without a model and without projects. */
export const createTestCore = (dataFolder: string, studioProgram: string, isMemoryEnabled = () => true) =>
  createAgentCore({
    dataFolder,
    screenshots: createScreenshotStore({ dataFolder }),
    chats: createChatStore({ dataFolder }),
    createStudioClient: () => createStudioClient({ command: studioProgram }),
    provider: () => ({ baseUrl: '', authToken: '' }),
    memoryProjectFor: async () => undefined,
    chatProjectId: async () => undefined,
    isMemoryEnabled,
    libraryDocs: async () => ({ ok: true, text: 'From the library.' }),
  })
