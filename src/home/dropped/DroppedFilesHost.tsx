import { lazy, Suspense, useEffect, useState } from 'react'
import { showsImportSheet } from '../../interchange/decks/index.ts'
import { openInProject } from '../openArrived.ts'
import { handleLooseFileOpen } from '../openLooseFiles.ts'

const Sheet = lazy(async () => ({ default: (await import('./DragDropImportSheet.tsx')).DragDropImportSheet }))

const isOwnFile = ({ name }: File) => /\.hesk(project)?$/i.test(name)
/** The project that has this file; its `files` can have folders of their own. Null for one that travelled alone. */
async function projectHolding(path: string, below = path): Promise<string | null> {
  const [, folder] = /^(.+)[\\/][^\\/]+$/.exec(below) ?? []
  // An earlier state of a file is none of the project's files.
  if (!folder || /[\\/]\.hesk-versions$/.test(folder)) return null
  const isBelowFiles = /^[\\/]files[\\/]/.test(path.slice(folder.length))
  const isProject =
    isBelowFiles && (await globalThis.desktopAPI?.fs.exists(`${folder}/project.hesk`).catch(() => false))
  return isProject ? folder : projectHolding(path, folder)
}
/** The document that lists a project's files stands for the whole project; by itself it has no slides. */
async function isProjectItself(path: string): Promise<boolean> {
  if (!/[\\/]project\.hesk$/i.test(path)) return false
  try {
    const bytes = await globalThis.desktopAPI?.fs.readDroppedFile(path)
    const { files } = JSON.parse(new TextDecoder().decode(bytes ?? undefined)) as { files?: unknown }
    return Array.isArray(files)
  } catch {
    return false
  }
}
/** What a project of the workspace holds is opened there: a copy would be a second presentation of the same name. */
async function openOwnFiles(files: readonly File[]): Promise<void> {
  const loose: string[] = []
  for (const file of files) {
    const path = await globalThis.desktopAPI?.getPathForFile?.(file)
    if (!path) continue
    const projectPath = await projectHolding(path)
    if (projectPath) await openInProject(projectPath, path)
    // The host lets the page into the project's folder, wherever that lies.
    else if (await isProjectItself(path)) await globalThis.desktopAPI?.openHeskFilePath?.(path)
    else loose.push(path)
  }
  if (loose.length) await handleLooseFileOpen(loose)
}

/** Takes the files that are dropped on Home and Projects. The program's own are opened at once. */
export function DroppedFilesHost() {
  const [files, setFiles] = useState<readonly File[]>([])
  useEffect(() => {
    const take = ({ dataTransfer, defaultPrevented, target }: DragEvent) => {
      const dropped = Array.from(dataTransfer?.files ?? [])
      const isInDialog = target instanceof Element && target.closest('.MuiDialog-root')
      if (!dropped.length || defaultPrevented || isInDialog || !showsImportSheet()) return
      if (dropped.every(isOwnFile)) void openOwnFiles(dropped)
      else setFiles(dropped)
    }
    document.addEventListener('drop', take)
    return () => document.removeEventListener('drop', take)
  }, [])
  return <Suspense>{files.length > 0 && <Sheet files={files} onClose={() => setFiles([])} />}</Suspense>
}
