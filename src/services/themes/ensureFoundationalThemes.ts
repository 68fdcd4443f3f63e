import { builtInThemes, builtInThemesVersion } from '../../layers/templates/builtInThemes.ts'
import { readProjectManifest } from '../projectFolder/project/libraryFolderService.ts'
import { getThemesPath, isOnDisk } from '../projectFolder/project/workspaceFolders.ts'
import { listThemeProjects } from '../projectFolder/project/workspaceListings.ts'
import { createTheme, reseedFoundationalTheme, type ThemeManifest } from './themeProjectService.ts'

type FoundationalThemeSpec = (typeof builtInThemes)[number]
interface FoundTheme {
  foundationalKey: string
  version: number
  projectPath: string
}

export const missingFoundationalKeys = (
  present: readonly string[],
  specs: readonly FoundationalThemeSpec[],
): FoundationalThemeSpec[] => specs.filter(({ key }) => !present.includes(key))

/** A copy that somebody made of a built-in theme gets the newer templates too. */
export const foundationalThemesToReseed = (
  found: readonly FoundTheme[],
  specs: readonly FoundationalThemeSpec[],
  newest: number,
) =>
  found.flatMap(({ foundationalKey, version, projectPath }) => {
    const spec = specs.find(({ key }) => key === foundationalKey)
    return spec && version < newest ? [{ spec, projectPath }] : []
  })

const buildForSpec = (spec: FoundationalThemeSpec) => ({
  name: spec.name,
  brand: spec.brand,
  foundationalVersion: builtInThemesVersion,
  ...spec.build(),
})

/** Gives a workspace the built-in themes that it lacks, and newer templates to those it has. */
export async function ensureFoundationalThemes(workspacePath: string): Promise<void> {
  const found: FoundTheme[] = []
  for (const { path: projectPath } of await listThemeProjects(workspacePath)) {
    const manifest = (await readProjectManifest(projectPath)) as ThemeManifest | null
    // One that can't be read now may be any of them: a second one would stand beside it for ever.
    if (!manifest && (await isOnDisk(`${projectPath}/project.hesk`))) return
    const { foundationalKey, foundationalVersion: version = 0 } = manifest ?? {}
    if (foundationalKey) found.push({ foundationalKey, version, projectPath })
  }
  const present = found.map(({ foundationalKey }) => foundationalKey)
  const origin = { source: 'default', readOnly: true } as const
  // The newest is listed first.
  for (const spec of missingFoundationalKeys(present, builtInThemes).toReversed())
    try {
      await createTheme(getThemesPath(workspacePath), { ...buildForSpec(spec), foundationalKey: spec.key, ...origin })
    } catch (error) {
      console.warn('[themes:seed] failed to create', spec.key, error)
    }
  for (const { spec, projectPath } of foundationalThemesToReseed(found, builtInThemes, builtInThemesVersion))
    try {
      await reseedFoundationalTheme(projectPath, buildForSpec(spec))
    } catch (error) {
      console.warn('[themes:seed] failed to regenerate', spec.key, error)
    }
}
