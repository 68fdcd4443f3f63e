import type { Win } from '../shell/shell.ts'

const levelNames = { debug: 'LOG', info: 'INFO', warning: 'WARN', error: 'ERROR' }

/** What a page logs, in the program's own log. */
export function relayConsole(win: Win, name = 'renderer'): void {
  win.on('console', ({ level, text, source, line }) => {
    const place = source ? `  (${source.split('/').at(-1)}:${line})` : ''
    console.log(`[${name}:${levelNames[level]}] ${text}${place}`)
  })
}
