import { dirname, join } from 'node:path'
import { mediaEndings } from '../openableFiles.ts'
import { findSystemFolders } from '../systemFolders.ts'
import type { ChromiumWindow } from './chromiumWindow.ts'
import type { Shell } from './shell.ts'

export interface FileInputOpened {
  mode: 'selectSingle' | 'selectMultiple'
  /** Missing when the page asked without a field. */
  backendNodeId?: number
}
type ChooseFiles = Shell['dialogs']['open']

/** Other systems lend the browser their own file dialog, which people know. */
export const asksForFileInputs = process.platform === 'linux'

/** Can be brought in too, though no other program is asked to open them. */
const moreMedia: Record<string, string[]> = { image: ['psb'], video: ['wmv', 'mts', 'ogv'], audio: ['opus'] }

/** The endings that a field accepts; none when it takes any file, or names its kinds in another way. */
export function acceptedEndings(accept: string): string[] {
  const wanted = accept.split(',').map((one) => one.trim().toLowerCase())
  return wanted.flatMap((one) => {
    if (one.startsWith('.')) return [one.slice(1)]
    const [kind, type] = one.split('/')
    return type === '*' ? [...(mediaEndings[kind!] ?? []), ...(moreMedia[kind!] ?? [])] : []
  })
}

/**
 * Asks in the browser's place, whose own dialog takes Enter and a double click as "Cancel" on desktops without a portal.
 * The page gets its files as from the browser: also large ones, and with their paths.
 */
export function createFileInputs(choose: ChooseFiles) {
  let folder: string | undefined
  return async (win: ChromiumWindow, { mode, backendNodeId }: FileInputOpened): Promise<void> => {
    if (!backendNodeId) return
    // Held from here on: a field that is on no page would be thrown away while the person looks for the file.
    const { object } = await win.send<{ object: { objectId: string } }>('DOM.resolveNode', { backendNodeId })
    const { objectId } = object
    const call = <Value>(functionDeclaration: string) =>
      win.send<{ result: { value: Value } }>('Runtime.callFunctionOn', { objectId, functionDeclaration })
    try {
      const extensions = acceptedEndings((await call<string>('function () { return this.accept }')).result.value)
      const files = await choose({
        parent: win,
        multiple: mode === 'selectMultiple',
        defaultPath: join((folder ??= findSystemFolders().documents), '/'),
        ...(extensions.length && { filters: [{ name: 'Matching files', extensions }] }),
      }).catch((error: unknown) => {
        console.error('[shell] Nobody could be asked for a file:', error)
        return []
      })
      if (files[0]) {
        folder = dirname(files[0])
        await win.send('DOM.setFileInputFiles', { objectId, files })
      } else await call(`function () { this.dispatchEvent(new Event('cancel', { bubbles: true })) }`)
    } finally {
      await win.send('Runtime.releaseObject', { objectId })
    }
  }
}
