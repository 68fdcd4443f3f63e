/** Files that operating systems and sync clients scatter; never counted as content. */
export const isJunkName = (name: string): boolean =>
  name.startsWith('.') || ['Thumbs.db', 'desktop.ini', '__MACOSX'].includes(name)

/** A file that a sync service set aside because two computers changed it: "Show (Anna's conflicted copy).hesk". */
export const isConflictedCopyName = (name: string): boolean => /conflicted copy/i.test(name)
