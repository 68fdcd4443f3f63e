import { readSettingsFile, writeSettingsFile } from '../app/settingsFiles.ts'
import { getWorkspaceRoot } from '../app/workspaceRoot.ts'
import { isRecord } from '../../model/equality.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { getSettingsPath, hostFs } from '../projectFolder/project/workspaceFolders.ts'
import { parseRecord } from '../projectFolder/storage/readRecord.ts'

/** An ordinary project that the user marked as a theme. */
export interface ThemeDesignation {
  /** The key, compared exactly. */
  projectPath: string
  name: string
  designatedAt: string
}
export interface DesignationRegistry {
  version: number
  designations: ThemeDesignation[]
}
const fileName = 'themeDesignations.json'

export const createEmptyDesignationRegistry = (): DesignationRegistry => ({ version: 1, designations: [] })
export const findDesignation = (registry: DesignationRegistry, projectPath: string): ThemeDesignation | undefined =>
  registry.designations.find((designation) => designation.projectPath === projectPath)

const mapDesignation = (
  registry: DesignationRegistry,
  projectPath: string,
  change: Partial<ThemeDesignation>,
): DesignationRegistry => ({
  ...registry,
  designations: registry.designations.map((each) => (each.projectPath === projectPath ? { ...each, ...change } : each)),
})

export function upsertDesignation(
  registry: DesignationRegistry,
  { projectPath, name }: Pick<ThemeDesignation, 'projectPath' | 'name'>,
): DesignationRegistry {
  if (findDesignation(registry, projectPath)) return mapDesignation(registry, projectPath, { name })
  const added = { projectPath, name, designatedAt: new Date().toISOString() }
  return { ...registry, designations: [...registry.designations, added] }
}
export const removeDesignation = (registry: DesignationRegistry, projectPath: string): DesignationRegistry => ({
  ...registry,
  designations: registry.designations.filter((designation) => designation.projectPath !== projectPath),
})
export const renameDesignation = (
  registry: DesignationRegistry,
  oldPath: string,
  newPath: string,
  name?: string,
): DesignationRegistry =>
  findDesignation(registry, oldPath)
    ? mapDesignation(registry, oldPath, { projectPath: newPath, ...(name !== undefined && { name }) })
    : registry

const isDesignation = (value: unknown): value is ThemeDesignation =>
  isRecord(value) && typeof value.projectPath === 'string'

async function readRegistry(workspacePath: string): Promise<DesignationRegistry> {
  const stored = parseRecord<Partial<DesignationRegistry>>(await readSettingsFile(fileName, workspacePath))
  if (!Array.isArray(stored?.designations)) return createEmptyDesignationRegistry()
  return { ...stored, version: stored.version ?? 1, designations: stored.designations.filter(isDesignation) }
}
export const loadThemeDesignations = (workspacePath: string): Promise<DesignationRegistry> =>
  readRegistry(workspacePath).catch(createEmptyDesignationRegistry)

export async function saveThemeDesignations(
  workspacePath: string | undefined,
  registry: DesignationRegistry,
): Promise<void> {
  const fs = hostFs()
  if (!fs) return
  const root = workspacePath ?? (await getWorkspaceRoot())
  await fs.mkdir(getSettingsPath(root)).catch(() => {})
  await writeSettingsFile(fileName, registry, root)
}

/** One change after the other: each writes the whole file. `change` answers the same registry to leave it alone. */
const changeDesignations = (
  workspacePath: string,
  change: (registry: DesignationRegistry) => DesignationRegistry,
): Promise<DesignationRegistry> =>
  withKeyLock(`theme designations ${workspacePath}`, async () => {
    const found = await readRegistry(workspacePath)
    const changed = change(found)
    if (changed !== found) await saveThemeDesignations(workspacePath, changed)
    return changed
  })

export async function designateProjectAsTheme(
  workspacePath: string,
  projectPath: string,
  name: string,
): Promise<ThemeDesignation> {
  const change = (registry: DesignationRegistry) => upsertDesignation(registry, { projectPath, name })
  return findDesignation(await changeDesignations(workspacePath, change), projectPath)!
}
export async function undesignateProject(workspacePath: string, projectPath: string): Promise<void> {
  await changeDesignations(workspacePath, (registry) => removeDesignation(registry, projectPath))
}
export async function renameThemeDesignation(
  workspacePath: string,
  oldPath: string,
  newPath: string,
  name?: string,
): Promise<void> {
  await changeDesignations(workspacePath, (registry) => renameDesignation(registry, oldPath, newPath, name))
}
export const isProjectDesignated = async (workspacePath: string, projectPath: string): Promise<boolean> =>
  findDesignation(await loadThemeDesignations(workspacePath), projectPath) !== undefined
