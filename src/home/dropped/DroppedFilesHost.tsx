import { lazy, Suspense, useEffect, useState } from 'react'
import { showsImportSheet } from '../../interchange/decks/index.ts'
import { openInProject } from '../openArrived.ts'
import { handleLooseFileOpen } from '../openLooseFiles.ts'

const Sheet = lazy(async () => ({ default: (await import('./DragDropImportSheet.tsx')).DragDropImportSheet }))

const isOwnFile = ({ name }: File) => /\.hesk(project)?$/i.test(name)
/** Null for a file that travelled alone. */
async function projectHolding(path: string): Promise<string | null> {
  const [, folder] = /^(.+)[\\/]files[\\/][^\\/]+$/.exec(path) ?? []
  const isProject = folder && (await globalThis.desktopAPI?.fs.exists(`${folder}/project.hesk`).catch(() => false))
  return isProject ? folder : null
}
/** What a project of the workspace holds is opened there: a copy would be a second presentation of the same name. */
async function openOwnFiles(files: readonly File[]): Promise<void> {
  const loose: string[] = []
  for (const file of files) {
    const path = await globalThis.desktopAPI?.getPathForFile?.(file)
    const projectPath = path && (await projectHolding(path))
    if (projectPath) await openInProject(projectPath, path)
    else if (path) loose.push(path)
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
