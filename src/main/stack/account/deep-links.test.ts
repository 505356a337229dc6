/*
 * Checks how links are parsed, refused, found on a command line and delivered to listeners. The
 * tables pair an input with its outcome. Links that are no sign-in callback go through both the
 * parser and the function that explains the refusal, so the two have to agree.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  createDeepLinks,
  deepLinkFromArgv,
  describeAuthCallbackRejection,
  parseAuthCallback,
  parseAuthCallbackError,
  parseRobloxCallback,
} from './deep-links.ts'

const long = (length: number) => 'a'.repeat(length)

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

// Upper case in scheme and host, a slash after the host, another order and further parameters are
// accepted. A code of 256 characters is the longest that passes.
test.each([
  ['tesselyn://auth?code=c.1&nonce=n-1', { code: 'c.1', nonce: 'n-1' }],
  ['TESSELYN://AUTH/?nonce=n&other=%20&code=c', { code: 'c', nonce: 'n' }],
  [`tesselyn://auth?code=${long(256)}&nonce=n`, { code: long(256), nonce: 'n' }],
])('%s is a sign-in callback', (url, callback) => {
  expect(parseAuthCallback(url)).toEqual(callback)
})

// The reasons follow the order of the checks: type, emptiness, length, characters, shape, then
// parameters. The text before the long code has 21 characters, so 2,048 more make 2,069. A second
// question mark becomes part of the first name, which leaves code missing, and a%20b is measured
// decoded, as 3 characters.
test.each([
  [7, 'not-a-string'],
  ['', 'empty'],
  [`tesselyn://auth?code=${long(2048)}`, 'too-long:2069'],
  ['tesselyn://auth?code=a b&nonce=n', 'non-printable-ascii'],
  ['tesselyn://auth?', 'shape-mismatch'],
  ['tesselyn://auth/more?code=c&nonce=n', 'shape-mismatch'],
  ['tesselyn://auth:80?code=c&nonce=n', 'shape-mismatch'],
  ['tesselyn://me@auth?code=c&nonce=n', 'shape-mismatch'],
  ['tesselyn://auth?code=c&nonce=n#end', 'shape-mismatch'],
  ['other://auth?code=c&nonce=n', 'shape-mismatch'],
  ['tesselyn://auth?Code=c&nonce=', 'params[code=missing,nonce=empty]'],
  ['tesselyn://auth??code=c&nonce=n', 'params[code=missing,nonce=ok]'],
  ['tesselyn://auth?code=c&code=d&nonce=n', 'params[code=repeated(2),nonce=ok]'],
  [`tesselyn://auth?code=${long(257)}&nonce=a%20b`, 'params[code=too-long(257),nonce=bad-chars(len=3)]'],
])('%s is no sign-in callback', (url, reason) => {
  expect(parseAuthCallback(url)).toBeUndefined()
  expect(describeAuthCallbackRejection(url)).toBe(reason)
})

// Only lower-case letters, digits and underscores pass, up to 64 of them. The last value smuggles
// in a second error parameter, and a repeated one is refused.
test.each([
  ['access_denied2', true],
  ['Denied', false],
  ['access-denied', false],
  [long(65), false],
  ['a&error=b', false],
])('the upstream error "%s" is taken: %s', (error, isTaken) => {
  const callback = parseAuthCallbackError(`tesselyn://auth?error=${error}&nonce=n`)
  expect(callback).toEqual(isTaken ? { error, nonce: 'n' } : undefined)
})

// Unlike the scheme and host, the status is case-sensitive. A repeated status is refused even when
// both values agree.
test.each([
  ['status=linked', { status: 'linked' }],
  ['status=cancel&more=1', { status: 'cancel' }],
  ['status=LINKED', undefined],
  ['status=linked&status=linked', undefined],
  ['status=', undefined],
])('a Roblox link with %s', (query, callback) => {
  expect(parseRobloxCallback(`tesselyn://roblox?${query}`)).toEqual(callback)
})

// Blanks and surrounding quotes are stripped, but the link keeps its case. In the last row one
// argument does not begin with the scheme and the other exceeds 2,048 characters.
test.each([
  [['orvane', '--flag', ' "TESSELYN://auth?x" '], 'TESSELYN://auth?x'],
  [['tesselyn://a', 'tesselyn://b'], undefined],
  [['https://tesselyn://a', `tesselyn://${long(2048)}`], undefined],
])('the link on the command line %j', (argv, link) => {
  expect(deepLinkFromArgv(argv)).toBe(link)
})

test('links wait for the first listener, eight at most', () => {
  const links = createDeepLinks()
  // Nobody listens yet, so links 1 to 8 are kept and the ninth is dropped. The first listener
  // empties the buffer, which leaves nothing for the second.
  for (let number = 1; number <= 9; number++) links.deliverDeepLink(`tesselyn://${number}`)
  const [first, second] = [vi.fn(), vi.fn()]
  links.onDeepLink(first)
  links.onDeepLink(second)
  expect(first.mock.calls.flat()).toEqual([1, 2, 3, 4, 5, 6, 7, 8].map((number) => `tesselyn://${number}`))
  expect(second).not.toHaveBeenCalled()
})

test('a listener that throws keeps no other from its link', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const links = createDeepLinks()
  const taken = vi.fn()
  // Registered first, so that an error escaping from it would keep the link from the second
  // listener.
  links.onDeepLink(() => {
    throw new Error('busy')
  })
  const stop = links.onDeepLink(taken)
  links.deliverDeepLink('tesselyn://a')
  stop()
  links.deliverDeepLink('tesselyn://b')
  expect(taken.mock.calls).toEqual([['tesselyn://a']])
})
