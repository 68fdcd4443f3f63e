import { createChromiumShell } from '../../host/shell/chromiumShell.ts'

/** The least that a program on this window layer can do: one window with one line of text. */
const shell = await createChromiumShell({
  userDataFolder: process.argv[2]!,
  pages: () => ({
    status: 200,
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: '<!doctype html><title>Bare</title><h1>Bare page</h1>',
  }),
  headless: process.env.HESK_SCREENS !== undefined,
  extraFlags: ['--remote-debugging-port=0'],
})
await shell.open({ url: `${shell.ownOrigin}/`, bounds: { width: 1440, height: 900 }, background: '#1a1a1a' })
process.on('SIGTERM', () => void shell.end().then(() => process.exit()))
