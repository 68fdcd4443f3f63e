/** Files that operating systems and sync clients scatter; never counted as content. */
export const isJunkName = (name: string): boolean =>
  name.startsWith('.') || ['Thumbs.db', 'desktop.ini', '__MACOSX'].includes(name)
