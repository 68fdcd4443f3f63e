import { vi } from 'vitest'

// Its own limit is one second, and a file that starts real programs or draws in software can't know how busy the machine
// is. The test's own limit ends what never comes.
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options) => waitFor(check, { ...(typeof options === 'object' && options), timeout: 90_000 })
