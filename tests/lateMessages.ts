import { afterAll } from 'vitest'

// What goes on after a file's last test writes to a worker that is closing, which counts as an error of the whole run.
afterAll(() => {
  for (const kind of ['log', 'info', 'warn', 'error', 'debug'] as const) console[kind] = () => {}
})
