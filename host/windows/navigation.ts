import type { Shell, Win } from '../shell/shell.ts'

const previewNames = ['hesk-editor-preview', 'hesk-editor-control-preview']
const handedToSystem = ['https://', 'mailto:', 'sms:']

/** The page stays on the program's own addresses. Only its two preview windows open; links go to the system's browser. */
export function keepOnOwnPages(win: Win, shell: Pick<Shell, 'system'>): void {
  win.on('navigate', ({ url, popup, name }) => {
    if (!popup) return false
    if ((url === '' || url === 'about:blank') && previewNames.includes(name)) return true
    if (handedToSystem.some((start) => url.startsWith(start)))
      shell.system.openAddress(url).catch((error) => console.error('[window] The address could not be opened:', error))
    return false
  })
}
