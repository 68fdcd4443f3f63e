/** What a person is told of a failure. */
export const errorText = (error: unknown, otherwise = 'Unknown error'): string =>
  (error instanceof Error && error.message) || otherwise

/** What the system says, in words that tell a person what to do. */
const plainReasons: [code: RegExp, reason: string][] = [
  [/ENOSPC|EDQUOT|No space left/i, 'The disk is full. Nothing was saved.'],
  // Most memory sticks are of such a kind.
  [/EFBIG|File too large/i, 'That disk takes no file of 4 GB or more. Choose another one.'],
  [/EACCES|EPERM|EROFS|Read-only file system/i, 'Nothing can be saved in that folder. Choose another one.'],
]
/** For what is written to a place that the person chose. */
export function failureText(error: unknown, otherwise = 'Export failed'): string {
  const told = error instanceof Error ? error.message : ''
  return plainReasons.find(([code]) => code.test(told))?.[1] ?? (told || otherwise)
}
