/*
 * Runs titleBarWords on a table of situations, each written as a change to one usual state, and
 * compares the label, its tone and whether the chat title shows.
 */
import { expect, test } from 'vitest'
import type { Readiness } from '../../../shared/studio.ts'
import { titleBarWords } from './title-bar-words.ts'

const connected = { status: 'connected' as const }
const mustPick = {
  status: 'needs-setup',
  steps: [{ id: 'pick-studio', status: 'action-needed' }],
} as unknown as Readiness

const usual = {
  projectName: 'Corner Shop',
  connection: connected,
  sidebarCollapsed: false,
  chatTitle: 'Door',
  rightRailOpen: false,
  offline: false,
}
/**
 * Together with the usual title 'Door' this makes the bar crowded, the case in which the place
 * name or the chat title gives way.
 */
const crowded = { sidebarCollapsed: true, rightRailOpen: true }

test.each([
  ['a place is open', {}, 'Corner Shop', 'place', true],
  ['Studio is away', { connection: { status: 'waiting' } }, 'Looking for Studio', 'waiting', true],
  ['Studio drops out', { connection: { status: 'reconnecting' } }, 'Reconnecting to Studio', 'waiting', true],
  ['the place has no name', { projectName: ' No place ' }, 'Connecting to Studio', 'waiting', true],
  [
    'several places are open',
    { connection: { status: 'waiting', readiness: mustPick } },
    'Pick a Studio window',
    'waiting',
    true,
  ],
  [
    'the network is gone, too',
    { offline: true, connection: { ...connected, readiness: mustPick } },
    'No internet connection',
    'offline',
    true,
  ],
  ['there is room for one', crowded, undefined, undefined, true],
  [
    'Studio matters more',
    { ...crowded, connection: { status: 'reconnecting' } },
    'Reconnecting to Studio',
    'waiting',
    false,
  ],
  ['both matter', { ...crowded, offline: true }, 'No internet connection', 'offline', true],
] as const)('%s', (_, facts, label, tone, showsChatTitle) => {
  // The spread is shallow: a row's connection replaces the usual one whole, which is why the
  // offline row spreads connected again next to its readiness.
  const words = titleBarWords({ ...usual, ...facts })
  expect([words.centre?.label, words.centre?.tone, words.showsChatTitle]).toEqual([label, tone, showsChatTitle])
  // The spinner belongs to the waiting tone alone. In the row without a centre, spins falls back
  // to false, which fits its undefined tone.
  expect(words.centre?.spins ?? false).toBe(tone === 'waiting')
})
