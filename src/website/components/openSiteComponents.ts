import { openProjectAtPath } from '../../projects/files/openProject.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ensureSiteComponentsProject, locateSiteComponents } from './siteComponentsProject.ts'

async function findAndOpen(): Promise<void> {
  const found = await locateSiteComponents()
  const question = { title: 'Create the site components anew?', confirmLabel: 'Create' }
  if (found.state === 'unavailable' && !(await confirmService.confirm({ ...question, body: found.reason }))) return
  if (found.state !== 'ready') toastService.info('Creating Site Components...')
  const project = await ensureSiteComponentsProject()
  if (!(await openProjectAtPath(project.path))) return
  useEditorStore.getState().setEditorMode('design')
  if (!project.created) return
  if (project.featuredRowBaked) toastService.success('Created Site Components')
  else toastService.warning('Created Site Components. The catalog gave no packs, so the Featured Row is empty.')
}

let opening: Promise<void> | null = null
/** Makes the project first where there is none. A second request joins the first. */
export async function openSiteComponents(): Promise<void> {
  if (!hasHost()) return toastService.error('Site Components needs the desktop app.')
  opening ??= findAndOpen()
    .catch((error: unknown) => toastService.error(`Could not open Site Components: ${errorText(error)}`))
    .finally(() => (opening = null))
  return opening
}
