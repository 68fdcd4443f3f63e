import { getDefaultSaveTargetProject } from '../../../hooks/projectFolder/importTarget.ts'
import type { QuickCreateBuildResult } from '../../../hooks/quickCreate/submissionSlides.ts'
import { writePresentationToProject } from '../../../projects/newPresentation/writePresentationToProject.ts'
import { hasHost } from '../../../services/app/hasHost.ts'

/** In the library, where every playlist finds it. */
export async function createPresentationFromSlide(wanted: QuickCreateBuildResult & { name: string }) {
  const library = hasHost() ? await getDefaultSaveTargetProject() : null
  return writePresentationToProject(library, { ...wanted, name: wanted.name.trim() || 'New Presentation' })
}
