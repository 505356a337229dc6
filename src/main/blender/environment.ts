const PRIVATE_VARIABLE = /^(?:ANTHROPIC_|OPENROUTER_|TESSELYN_|CLAUDE)/i

/** The environment without the model's key and Orvane's settings: agent code could print them into the chat. */
export const blenderEnvironment = (): NodeJS.ProcessEnv =>
  Object.fromEntries(Object.entries(process.env).filter(([name]) => !PRIVATE_VARIABLE.test(name)))
