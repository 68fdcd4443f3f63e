/** A random version-4 UUID, also where the page is not a secure context and lacks `randomUUID`. */
export function generateUuid(): string {
  const source = globalThis.crypto
  if (source?.randomUUID) return source.randomUUID()
  if (!source?.getRandomValues) throw new Error('Secure random numbers are not supported here.')
  const bytes = source.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

export function randomBase36(length: number): string {
  let text = ''
  while (text.length < length) text += Math.random().toString(36).slice(2)
  return text.slice(0, length)
}
/** Of a project that is one record or came as one file. */
export const createPackageProjectId = (): string => `project_${Date.now()}_${randomBase36(9)}`
