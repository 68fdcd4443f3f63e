import { forgetAllProjectSlides } from '../project/folderReaders.ts'

/** Whoever keeps something read from project folders adds here how to forget it. */
export const projectCaches = {
  /** What was read from inside project files. */
  fileContents: new Set<() => void>([forgetAllProjectSlides]),
  /** What folders list. */
  listings: new Set<() => void>(),
}
export function invalidateProjectCaches(...names: (keyof typeof projectCaches)[]): void {
  for (const name of names) for (const forget of projectCaches[name]) forget()
}

/** Names of changed files as the host reports them; an empty one when it can't tell. */
export function classifyLibraryChanges(names: readonly string[]): void {
  const isUndetermined = names.length === 0 || names.includes('')
  if (isUndetermined || names.some((name) => name.endsWith('.hesk'))) invalidateProjectCaches('fileContents')
  if (isUndetermined || !names.every((name) => /\.(webp|stamp)$/i.test(name))) invalidateProjectCaches('listings')
}
