/*
 * Picks the best available name as the heading and keeps the remaining identifiers as details,
 * without repeats.
 */
import type { AuthUser } from '../../shared/stack.ts'

/** What the account page says about the user, each thing once. */
export function identityLines(user: Pick<AuthUser, 'display_name' | 'username' | 'email'> | null) {
  const { display_name: displayName, username, email } = user ?? {}
  const isUsername = (text?: string | null) => text?.toLowerCase() === username?.toLowerCase()
  const name = displayName || (username && `@${username}`) || email || 'Signed in'
  const details = [username && !isUsername(displayName) && `@${username}`, !isUsername(email) && email]
  // Catches what the username check cannot: with only an email, that email is already the name.
  return { name, details: details.filter((line): line is string => Boolean(line) && line !== name) }
}
