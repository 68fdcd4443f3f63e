import type { ProjectFileEntry, ProjectManifest } from '../../../model/records.ts'
import { buildProjectManifest } from './projectLayout.ts'

type OlderEntry = { filename?: unknown; name?: unknown; fileType?: unknown; order?: unknown }

/** Older manifests list files by display name; entries of any other form stay as they are. */
function normalizeFileEntries(manifest: ProjectManifest): ProjectManifest {
  const entries: unknown[] = Array.isArray(manifest.files) ? manifest.files : []
  const files = entries.map((entry, index) => {
    const { filename, name, fileType, order } = (entry ?? {}) as OlderEntry
    if (typeof filename === 'string' || typeof name !== 'string') return entry as ProjectFileEntry
    return {
      filename: name.endsWith('.hesk') ? name : `${name}.hesk`,
      type: (typeof fileType === 'string' ? fileType : 'design') as ProjectFileEntry['type'],
      order: typeof order === 'number' ? order : index,
    }
  })
  return { ...manifest, files }
}

/**
 * Gives a manifest what every project needs to be found again. A folder that lost its own is read by its marker file,
 * which holds neither name nor identity.
 */
export function completeManifest(found: ProjectManifest, folderName: string): ProjectManifest {
  const manifest = normalizeFileEntries(found)
  if (manifest.id && manifest.type === 'project') return manifest
  if (manifest.id) return { ...manifest, type: 'project', heskVersion: manifest.heskVersion ?? 1 }
  const { type: _type, version: _version, ...known } = manifest
  return { ...buildProjectManifest(manifest.name ?? folderName, { folderName }), ...known }
}
