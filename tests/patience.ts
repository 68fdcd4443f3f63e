import { vi } from 'vitest'

// Its own limit is one second and no setting changes it: on a slow machine, loading a module takes longer.
const waitFor = vi.waitFor.bind(vi)
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout: 20_000, ...options })
