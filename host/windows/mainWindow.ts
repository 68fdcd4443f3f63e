import type { Launch } from '../launch.ts'
import type { Shell, Win } from '../shell/shell.ts'
import { keepOnOwnPages } from './navigation.ts'
import { recoverPage } from './recovery.ts'
import { relayConsole } from './relayConsole.ts'

export const editorWindowOptions = {
  bounds: { width: 1440, height: 900 },
  minSize: { width: 1024, height: 600 },
  background: '#1a1a1a',
  show: false,
}

interface MainWindowNeeds {
  shell: Shell
  launch: Launch
  address: string
  isQuitting: () => boolean
}

export async function openMainWindow(needs: MainWindowNeeds): Promise<Win> {
  const { shell, launch } = needs
  const win = await shell.open({ ...editorWindowOptions, url: needs.address, title: 'Hesk Editor' })
  if (launch.isDev || launch.isTest) relayConsole(win)
  const stopWaiting = win.on('loaded', () => {
    stopWaiting()
    if (launch.showsWindows) void win.show({ focus: true })
  })
  recoverPage(win, needs)
  keepOnOwnPages(win, shell)
  return win
}
