import { writeSlides } from '../editorStore/slideWrites.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { buildRoleDefinitions } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import {
  persistGroupTemplatesOnProject,
  persistRoleDefinitionsOnProject,
} from '../../services/themes/themeProjectService.ts'

/** What a slide is called and whose slides take its look. */
export interface TemplateChoice {
  slideId: string
  name: string
  role: string
}
const { getState, setState } = useEditorStore

function nameTemplates(choices: readonly TemplateChoice[]): void {
  const changed = choices.flatMap(({ slideId, name, role }) => {
    const slide = getState().slides.find(({ id }) => id === slideId)
    if (!slide || (slide.name === name && slide.designRole === role)) return []
    return [{ ...slide, name: name.trim() || slide.name, designRole: role }]
  })
  if (!changed.length) return
  const label = 'Name templates'
  withFileMutation(getState, getState().activeFileId, label, () => writeSlides(setState, getState, changed))
  getState().triggerAutoSave?.()
}

/** The open project becomes a theme, where it lies. Fails with a sentence for the user. */
export async function saveSlidesAsTheme(name: string, choices: readonly TemplateChoice[]): Promise<void> {
  const themeId = await getState().saveCurrentDesignAsTheme(name)
  const theme = getState().getThemeById(themeId)
  if (!theme) throw new Error('There are no slides to make a theme of.')
  nameTemplates(choices)
  // The theme is read from the disk.
  await getState().flushAutoSaveNow()
  const slides = getState().slides.filter(({ id }) => choices.some((choice) => choice.slideId === id))
  const bindings = slides.flatMap(({ id, groupId, fileId = '' }) =>
    groupId ? [[groupId, { projectId: theme.id, fileId, slideId: id }] as const] : [],
  )
  if (bindings.length) {
    const groupTemplates = { ...theme.groupTemplates, ...Object.fromEntries(bindings) }
    getState().updateTheme(theme.id, { groupTemplates })
    await persistGroupTemplatesOnProject(theme.projectPath, groupTemplates)
  }
  await persistRoleDefinitionsOnProject(theme.projectPath, buildRoleDefinitions(slides))
}
