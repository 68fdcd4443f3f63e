import { openArchive, stripCommonRoot } from './archive.ts'

export type PackageKind = 'single-file' | 'project'
/** Two kinds of package share one file ending; unpacked as the other, each would come out broken. */
export async function sniffPackage(bytes: Uint8Array): Promise<PackageKind | null> {
  const archive = await openArchive(bytes).catch(() => null)
  if (!archive) return null
  const manifest = archive.names.includes('manifest.json') ? await archive.read('manifest.json') : null
  try {
    const { type } = JSON.parse(new TextDecoder().decode(manifest ?? undefined)) as { type?: unknown }
    if (type === 'hesk-project') return 'single-file'
  } catch {
    // No such manifest.
  }
  const strip = stripCommonRoot(archive.names)
  return archive.names.some((name) => /^(project\.hesk|files\/.+\.hesk)$/.test(strip(name))) ? 'project' : null
}
