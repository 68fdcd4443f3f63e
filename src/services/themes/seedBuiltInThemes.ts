import { builtInThemes, builtInThemesVersion } from '../../layers/templates/builtInThemes.ts'
import { readProjectManifest } from '../projectFolder/project/libraryFolderService.ts'
import { getThemesPath, isOnDisk } from '../projectFolder/project/workspaceFolders.ts'
import { listThemeProjects } from '../projectFolder/project/workspaceListings.ts'
import { createTheme, reseedFoundationalTheme, type ThemeManifest } from './themeProjectService.ts'

/** Gives a workspace the built-in themes that it lacks, and newer templates to those it has. */
export async function seedBuiltInThemes(workspacePath: string): Promise<void> {
  const folders = await listThemeProjects(workspacePath)
  const known = new Map<string, { path: string; version: number }>()
  for (const { path } of folders) {
    const manifest = (await readProjectManifest(path)) as ThemeManifest | null
    // One that can't be read now may be any of them: a second one would stand beside it for ever.
    if (!manifest && (await isOnDisk(`${path}/project.hesk`))) return
    const { foundationalKey: key, foundationalVersion: version = 0 } = manifest ?? {}
    if (key) known.set(key, { path, version })
  }
  // The newest is listed first.
  for (const theme of builtInThemes.toReversed()) {
    const found = known.get(theme.key)
    if (found && found.version >= builtInThemesVersion) continue
    const { name, brand, key: foundationalKey } = theme
    const spec = { name, brand, foundationalVersion: builtInThemesVersion, ...theme.build() }
    try {
      if (found) await reseedFoundationalTheme(found.path, spec)
      else
        await createTheme(getThemesPath(workspacePath), { ...spec, foundationalKey, source: 'default', readOnly: true })
    } catch (error) {
      console.warn(`[themes] the built-in theme "${name}" could not be prepared:`, error)
    }
  }
}
