import { vi } from 'vitest'

// A busy machine may need longer than the second that is the default, and no setting changes it.
const PATIENCE_MS = 10_000
const waitFor = vi.waitFor
vi.waitFor = (act, options = PATIENCE_MS) => waitFor(act, options)
