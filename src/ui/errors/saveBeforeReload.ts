const saveWithinMs = 5000
const stillSaving = 'Your latest changes have not been saved yet: saving takes unusually long.'

/** What was changed in the seconds before a crash is in no file yet. Answers in a sentence what could not be saved. */
export function saveBeforeReload(): Promise<string | null> {
  const save = globalThis.__heskFlushBeforeQuit?.().catch(() => null) ?? null
  return Promise.race([save, new Promise<string>((resolve) => setTimeout(resolve, saveWithinMs, stillSaving))])
}
