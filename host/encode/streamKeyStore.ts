import type { FileServices } from '../fileServices.ts'

const SECRETS_FIELD = 'stream_keys'
export const kindOfComputer = process.platform === 'darwin' ? 'Mac' : 'computer'

/** Pages store keys and ask whether there is one. Only the host reads them. */
export function createStreamKeyStore({ secrets, sealer }: Pick<FileServices, 'secrets' | 'sealer'>) {
  const readTable = (): Record<string, unknown> => {
    const table = secrets.read()[SECRETS_FIELD]
    return table && typeof table === 'object' && !Array.isArray(table) ? { ...table } : {}
  }
  const entryOf = (ref: string): string => {
    const entry = readTable()[ref]
    return typeof entry === 'string' ? entry : ''
  }
  return {
    set(ref: string, key: string): { ok: boolean; message: string } {
      if (!sealer.available()) {
        const message = `This ${kindOfComputer} has no secure keychain available, so the stream key can’t be stored.`
        return { ok: false, message }
      }
      secrets.change(SECRETS_FIELD, { ...readTable(), [ref]: sealer.seal(key) })
      return { ok: true, message: '' }
    },
    get: (ref: string): string | null => (entryOf(ref) ? sealer.open(entryOf(ref)) : null),
    has: (ref: string): boolean => entryOf(ref) !== '',
    clear(ref: string): { ok: true } {
      const { [ref]: _removed, ...others } = readTable()
      secrets.change(SECRETS_FIELD, others)
      return { ok: true }
    },
  }
}
