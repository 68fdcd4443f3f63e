import { assetPorts } from '../assets/assetPorts.ts'
import { foldName, toProjectFolderName } from '../fileNames.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { projectPorts } from '../project/projectPorts.ts'
import { getProjectsPath, hostFs, listFolder } from '../project/workspaceFolders.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import { jsonText, type StorageBackend } from '../storage/storageBackend.ts'
import { isJunkEntryPath, packFiles, stripCommonRoot, toSafeRelativePath, type Archive } from './archive.ts'
import { registerEmbeddedFonts } from './embeddedFontFiles.ts'
import { localizeProjectFileAssetRefs } from './localizeRefs.ts'
import { refuseUnread } from './packageContent.ts'
import { openProjectArchive, followHost, type EntryPlace, type ProjectArchive } from './projectArchive.ts'
import { stripShareOnlyFields, type ProvenanceOptions } from './shareFields.ts'

type Progress = (message: string, percent: number) => void
export interface PackageOptions {
  includeExports?: boolean
  compressionLevel?: number
  onProgress?: Progress
  provenance?: ProvenanceOptions
}

async function listProjectFiles(project: StorageBackend, folder = ''): Promise<string[]> {
  const files: string[] = []
  for (const { name, type } of await project.listDirectory!(folder)) {
    const path = folder ? `${folder}/${name}` : name
    // Versions of older days and documents of a session hold what was taken out of the files.
    if (isJunkEntryPath(name)) continue
    if (type === 'directory') files.push(...(await listProjectFiles(project, path)))
    else files.push(path)
  }
  return files
}

/** Brings along what the project uses of others, and answers what belongs into its package. */
export async function collectContent(projectPath: string, backend: StorageBackend, options: PackageOptions) {
  const { includeExports = false, onProgress } = options
  onProgress?.('Reading project files...', 0)
  if (!backend.listDirectory) throw new Error('createHeskFile requires a storage backend with directory listing')
  const project = scopeStorageBackend(backend, projectPath)
  // A project of others that may only be read stays as it is: what it lacks is told.
  const isReadOnly = projectPorts.sharedProjectForPath(project.getAbsolutePath?.('') ?? projectPath)?.readOnly
  const reading = isReadOnly ? { readLibraryBytes: async () => null } : {}
  const { missing } = await localizeProjectFileAssetRefs(projectPath, backend, reading)
  if (missing.length) assetPorts.reportMissingLibraryRefs(missing)
  const listed = await listProjectFiles(project)
  const files = listed.filter((path) => includeExports || !path.startsWith('exports/'))
  onProgress?.(`Compressing ${files.length} files...`, 10)
  return { project, files }
}

/** Packs a whole project into one file that opens anywhere. Fails when a file of it can't be read. */
export async function createHeskFile(
  projectPath: string,
  backend: StorageBackend,
  options: PackageOptions = {},
): Promise<Blob> {
  const { compressionLevel, onProgress, provenance } = options
  const { project, files } = await collectContent(projectPath, backend, options)
  const entries: Record<string, Uint8Array> = {}
  const unread: string[] = []
  for (const [index, path] of files.entries()) {
    const bytes = await project.readFile(path).catch(() => null)
    if (bytes) entries[path] = stripShareOnlyFields(path, bytes, provenance)
    else unread.push(path)
    onProgress?.(`Compressing: ${path}`, 10 + (80 * (index + 1)) / files.length)
  }
  refuseUnread(unread)
  onProgress?.('Generating ZIP file...', 90)
  const archive = await packFiles(entries, compressionLevel)
  onProgress?.('Complete!', 100)
  return archive
}

/**
 * The same package, written to the host's disk. A project that lies there too never passes through the page's memory,
 * however long its videos are. Cancelled or failed, it leaves no file.
 */
export async function saveHeskFile(
  projectPath: string,
  backend: StorageBackend,
  outputPath: string,
  options: PackageOptions & { signal?: AbortSignal } = {},
): Promise<void> {
  const { compressionLevel, onProgress, provenance, signal } = options
  if (!backend.getAbsolutePath) {
    const archive = await createHeskFile(projectPath, backend, options)
    signal?.throwIfAborted()
    return hostFs()!.writeFile(outputPath, new Uint8Array(await archive.arrayBuffer()))
  }
  const { project, files } = await collectContent(projectPath, backend, options)
  const request = { sourceDir: project.getAbsolutePath!(''), outputPath, files, compressionLevel, provenance }
  const report = (path: string, share: number) => onProgress?.(`Compressing: ${path}`, 10 + 80 * share)
  await followHost(outputPath, { onProgress: report, signal }, () => globalThis.desktopAPI!.zip.packProject(request))
  onProgress?.('Complete!', 100)
}

export type ImportDestination = { kind: 'workspace'; workspaceRoot: string } | { kind: 'folder'; folderPath: string }
export interface ProjectImportResult {
  projectPath: string
  projectName: string
  fileCount: number
  registered: boolean
  registerRefusedReason?: string
}
export interface ProjectImport {
  /** Its bytes, or its path on the host's disk, where it may be of any size. */
  archive: Uint8Array | string
  archiveName: string
  destination: ImportDestination
  onProgress?: Progress
  signal?: AbortSignal
  /** True for the id of a project that is here already. */
  isProjectIdTaken?(id: string): boolean
}
type Strip = (name: string) => string

async function readManifest(archive: Archive, names: string[], strip: Strip): Promise<ProjectManifest | null> {
  const name = names.find((candidate) => strip(candidate) === 'project.hesk')
  return name ? parseRecord<ProjectManifest>(await archive.read(name)) : null
}

/** A name of its own: an import never writes into a project that is there. */
async function chooseFolder(base: string, projectName: string): Promise<string> {
  const name = toProjectFolderName(projectName)
  const taken = new Set((await listFolder(base)).map((entry) => foldName(entry.name)))
  let folder = name
  for (let count = 2; taken.has(foldName(folder)); count++) folder = `${name} (${count})`
  return `${base}/${folder}`
}

async function unpackInto(
  folder: string,
  archive: ProjectArchive,
  names: string[],
  strip: Strip,
  options: ProjectImport,
) {
  const fs = hostFs()!
  const { onProgress, signal } = options
  const entries = names.flatMap((name) => {
    // A Mac's archive writes "ü" as two characters, the project's lists as one.
    const path = toSafeRelativePath(strip(name).normalize('NFC'))
    return path ? [{ name, path }] : []
  })
  const isManifest = ({ path }: EntryPlace) => path === 'project.hesk'
  const content = entries.filter((entry) => !isManifest(entry))
  const report = (path: string, share: number) => onProgress?.(`Extracting: ${path}`, 10 + 85 * share)
  await archive.unpack(folder, content, { onProgress: report, signal })
  signal?.throwIfAborted()
  // The manifest comes last: a folder without one is no project yet.
  for (const { name, path } of entries.filter(isManifest)) {
    let bytes = (await archive.read(name)) ?? new Uint8Array()
    const manifest = parseRecord<ProjectManifest>(bytes)
    // Two projects with one id would pass for one.
    if (manifest?.id && options.isProjectIdTaken?.(manifest.id))
      bytes = new TextEncoder().encode(jsonText({ ...manifest, id: generateUuid() }))
    await fs.mkdir(folder)
    await fs.writeFile(`${folder}/${path}`, bytes)
  }
  return entries.length
}

async function registerFolder(
  path: string,
): Promise<Pick<ProjectImportResult, 'registered' | 'registerRefusedReason'>> {
  const answer = await globalThis.desktopAPI!.sharedProjects.register(path)
  return answer.ok ? { registered: true } : { registered: false, registerRefusedReason: answer.reason }
}

/** Unpacks a received project into the workspace, or into a folder that the user chose. */
export async function importHeskProject(options: ProjectImport): Promise<ProjectImportResult> {
  const { destination, onProgress } = options
  const fs = hostFs()
  if (!fs) throw new Error('Importing a project needs the desktop app.')
  onProgress?.('Reading archive…', 0)
  const archive = await openProjectArchive(options.archive)
  const names = archive.names.filter((name) => !isJunkEntryPath(name))
  if (!names.length) throw new Error('That .heskproject is empty.')
  const strip = stripCommonRoot(names)
  const ownName = (await readManifest(archive, names, strip))?.name
  const fileName = options.archiveName.replace(/\.heskproject$/i, '').trim()
  const projectName = (typeof ownName === 'string' && ownName.trim()) || fileName
  const base = destination.kind === 'folder' ? destination.folderPath : getProjectsPath(destination.workspaceRoot)
  if (destination.kind === 'folder') await fs.addAllowedPath(base).catch(() => {})
  const projectPath = await chooseFolder(base, projectName)
  onProgress?.('Extracting…', 10)
  let fileCount: number
  try {
    fileCount = await unpackInto(projectPath, archive, names, strip, options)
  } catch (error) {
    // Half a project is worse than none.
    await fs.rmdir(projectPath).catch(() => {})
    throw error
  }
  let registration: Awaited<ReturnType<typeof registerFolder>> = { registered: false }
  if (destination.kind === 'folder') {
    onProgress?.('Registering as a shared project…', 96)
    registration = await registerFolder(projectPath)
  }
  await registerEmbeddedFonts(archive, names, strip).catch((error: unknown) => {
    console.warn('[importHeskProject] embedded font registration failed:', error)
  })
  onProgress?.('Complete', 100)
  return { projectPath, projectName, fileCount, ...registration }
}
