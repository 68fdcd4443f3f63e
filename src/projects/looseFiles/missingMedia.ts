import { toastService } from '../../services/app/toastService.ts'
import { isLoadableSource } from '../../services/projectFolder/assets/assetSources.ts'
import { keyOfMedium, listMedia } from './looseHeskImport.ts'

async function loads(source: unknown): Promise<boolean> {
  if (typeof source !== 'string' || !isLoadableSource(source)) return false
  try {
    const answer = await fetch(source, { signal: AbortSignal.timeout(5000) })
    await answer.body?.cancel()
    return answer.ok
  } catch {
    return false
  }
}

/** Without those that still show from where they lie, such as a theme's picture in a project of its own. */
export async function withoutLoadable(document: unknown, missing: readonly string[]): Promise<string[]> {
  const lost = new Set<string>()
  for (const medium of listMedia(document)) {
    const key = keyOfMedium(medium)
    if (key && !lost.has(key) && missing.includes(key) && !(await loads(medium.src))) lost.add(key)
  }
  return [...lost]
}

/** After a sentence about what went well. */
export function tellMissing(done: string, missing: readonly string[]): void {
  const names = [...new Set(missing)]
  if (!names.length) return
  const rest = names.length > 3 ? ` and ${names.length - 3} more` : ''
  toastService.info(`${done} Couldn't find ${names.slice(0, 3).join(', ')}${rest} — shown as placeholders.`, 8000)
}
