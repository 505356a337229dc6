/*
 * Checks the short names made for people and places, and the hours at which the parts of a day
 * begin.
 */
import { expect, test } from 'vitest'
import {
  dayPeriod,
  firstNameOf,
  hasUsablePlaceName,
  placeNameForWelcome,
  profileInitials,
  shortPlaceName,
} from './names.ts'

// A name of blanks still hides the address, as `??` passes over only null and undefined: the
// result is '?' and not 'A'.
test.each([
  ['Ada Lovelace', undefined, 'AL'],
  [undefined, 'ada.lovelace@example.com', 'AL'],
  ['ada', undefined, 'A'],
  ['  ', 'ada@example.com', '?'],
  [undefined, undefined, '?'],
])('the initials of %s with the address %s are %s', (name, email, initials) => {
  expect(profileInitials(name, email)).toBe(initials)
})

// A username of '@' alone is empty once the sign is removed, so the address is used next.
test.each([
  ['  Ada   Lovelace ', 'x@example.com', '@x', 'Ada'],
  [null, 'x@example.com', '@countess', 'countess'],
  ['', 'ada@example.com', '@', 'ada'],
  [null, null, null, undefined],
])('%s, %s, %s is greeted as %s', (name, email, username, greeted) => {
  expect(firstNameOf(name, email, username)).toBe(greeted)
})

test('places are called by a short name of their own', () => {
  expect(shortPlaceName('  Tower   defence ')).toBe('Tower defence')
  // Forty letters exceed the limit of 32, so 31 stay and the ellipsis is the last.
  expect(shortPlaceName('x'.repeat(40))).toBe(`${'x'.repeat(31)}…`)
  expect(placeNameForWelcome(' Tower defence › Lobby ')).toBe('Tower defence')
  expect(placeNameForWelcome(' Lobby ')).toBe('Lobby')
  expect(['Lobby', ' ', 'No place'].map(hasUsablePlaceName)).toEqual([true, false, false])
})

test.each([
  [11, 59, 'morning'],
  [12, 0, 'afternoon'],
  [17, 0, 'evening'],
])('%i:%i is in the %s', (hour, minute, period) => {
  expect(dayPeriod(new Date(2030, 0, 1, hour, minute))).toBe(period)
})
