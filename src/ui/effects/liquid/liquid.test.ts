/*
 * Checks the calculations behind the liquid effect with plain values and no page: shadow parsing,
 * tuning, springs and geometry.
 */
import { expect, test } from 'vitest'
import { geomKey, normalizeRadius, pillRadius, q } from './geometry.ts'
import { mapMove } from './settings.ts'
import { divideShadow, parseShadow } from './shadow-list.ts'
import { springSteps } from './springs.ts'

// At most four lengths are read, and whatever remains is the colour. A length in em does not count
// as one, so it lands in the colour too.
test.each([
  [' none ', []],
  ['  ', []],
  ['1px -.5px red', [{ x: 1, y: -0.5, blur: 0, spread: 0, color: 'red' }]],
  ['1 2 3 4 5 red', [{ x: 1, y: 2, blur: 3, spread: 4, color: '5 red' }]],
  ['2em 1px', [{ x: 1, y: 0, blur: 0, spread: 0, color: '2em' }]],
  ['0 1px', [{ x: 0, y: 1, blur: 0, spread: 0, color: 'rgba(0, 0, 0, 0.35)' }]],
])('the shadow list "%s"', (text, layers) => {
  expect(parseShadow(text)).toEqual(layers)
})

test('only shadows with a spread go into the filter', () => {
  expect(divideShadow('0 -3px 2px 1px rgba(0, 0, 0, 0.06), 0 2px 6px rgb(1 2 3), 0 4px 42px red')).toEqual({
    cssFilter: 'drop-shadow(0px 2px 6px rgb(1 2 3)) drop-shadow(0px 4px 42px red)',
    shadows: [{ x: 0, y: -3, blur: 2, spread: 1, color: 'rgba(0, 0, 0, 0.06)' }],
    extent: 7,
  })
})

// Compares by position, so the key order of the result matters: stretch comes third and tail
// fourth. A negative trail ends at 0.
test.each([
  [{}, [380, 18, 0.18, 0.46]],
  [{ springiness: 2, wobble: 1, trail: -1 }, [1201.67, 8.536, 0.18, 0]],
  [{ springiness: 0, wobble: 0, stretch: 0.6 }, [120.17, 22.49, 0.3, 0.46]],
])('the tuning %o', (tuning, settings) => {
  expect(Object.values(mapMove(tuning))).toEqual(settings.map((value) => expect.closeTo(value)))
})

// Taken as one step, 0.25 seconds would give a velocity of 30000 and a position of 7500 even
// before damping.
test('a spring stays stable over a long frame', () => {
  expect(springSteps(0, 0, 100, 1200, 22, 0.25)[0]).toSatisfy((position) => Math.abs(position - 100) < 10)
})

test('geometry is rounded and fitted to its box', () => {
  // Places are doubled before rounding: 10.26 becomes 20.52 and then 21.
  expect(geomKey({ x: 10.26, y: 3.74, w: 99.5, h: 40.49, r: 8.5 })).toBe('21,7,100,40,9')
  // Halves round up: 0.375 / 0.25 = 1.5 becomes 2 steps, which is 0.5.
  expect([q(0.37, 0.25), q(0.375, 0.25)]).toEqual([0.25, 0.5])
  expect([pillRadius(10, 8, 30), pillRadius(-3, 8, 30)]).toEqual([4, 0])
  expect(normalizeRadius(6)).toEqual([6, 6, 6, 6])
})
