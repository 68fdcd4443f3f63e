/**
 * Fields that the editor writes itself: one that is missing was deleted. Everything else in the file is somebody
 * else's (song data, clip data, a newer version's fields) and stays.
 */
const editorFields = new Set([
  'heskVersion',
  'id',
  'name',
  'type',
  'updatedAt',
  'languages',
  'formats',
  'defaultSize',
  'slides',
  'availableFormats',
  'presentationSettings',
  'arrangements',
  'themeId',
  'derivedFrom',
  'script',
  'page',
  'timeline',
  'documentFormat',
  'content',
  'songMetadata',
  'chordProContent',
  'linkedPresentations',
  'driveFileId',
  'driveMimeType',
  'driveLastSynced',
  'driveModifiedTime',
  'pageMetadata',
  'creationThemeId',
])

/** What goes over a file that is already there. */
export function mergeWithDisk<T extends object>(onDisk: object | null | undefined, incoming: T): T {
  const [disk, mine] = [onDisk as Record<string, unknown> | null, incoming as Record<string, unknown>]
  // Another file's name was taken over: nothing of that file belongs into this one.
  if (!disk || (disk.id && mine.id && disk.id !== mine.id)) return incoming
  const kept = Object.entries(disk).filter(([name]) => !(name in mine) && !editorFields.has(name))
  return { ...incoming, ...(disk.createdAt ? { createdAt: disk.createdAt } : {}), ...Object.fromEntries(kept) }
}
