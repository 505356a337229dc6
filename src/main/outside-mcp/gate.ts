import type { Stack } from '../stack/stack.ts'

/** Why outside agents may not use the tools now. */
export function gateRefusal(stack: Pick<Stack, 'mode' | 'session'> | undefined): string | undefined {
  if (!stack) return 'Orvane is still starting. Try again in a moment.'
  if (stack.mode === 'local' || stack.session.getState().status === 'signed-in') return undefined
  return 'Sign in to Orvane to use these tools: open the Orvane app and sign in.'
}
