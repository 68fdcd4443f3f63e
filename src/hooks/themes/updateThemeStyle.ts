import { projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import {
  loadThemeSwatches,
  readThemeTemplates,
  writeThemeTemplatesAndBrand,
} from '../../services/themes/themeProjectService.ts'
import { applyBrandToSlides, type ThemeLook } from '../../services/themes/themeStyle.ts'
import type { EditorGet } from '../editorStore/state.ts'

/** Writes a new look into the theme's templates and swatches. */
export async function updateThemeBrandAction(get: EditorGet, themeId: string, look: ThemeLook): Promise<void> {
  const theme = get().getThemeById(themeId)
  if (!theme) throw new Error(`updateThemeBrandAction: theme not found (${themeId})`)
  const { projectPath, brand = {} } = theme
  if (!projectPath) throw new Error(`updateThemeBrandAction: theme has no projectPath (${themeId})`)
  // Open in the editor, its next save would bring the old look back.
  await projectPorts.whileReleased(projectPath, async () => {
    const before = { brand, swatches: await loadThemeSwatches(projectPath) }
    const { slides, swatches } = applyBrandToSlides(await readThemeTemplates(projectPath), look, before)
    await writeThemeTemplatesAndBrand(projectPath, slides, look.brand, swatches)
    return projectPath
  })
  get().updateTheme(themeId, { brand: look.brand })
  await get().ensureThemeSwatchTables([themeId])
}
