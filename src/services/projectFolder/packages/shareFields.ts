export interface ProvenanceOptions {
  keepDerivedFrom?: boolean
  keepScript?: boolean
}

/** Takes out of a project file what is nobody else's business. What it can't read is shared as it is. */
export function stripShareOnlyFields(path: string, bytes: Uint8Array, options: ProvenanceOptions = {}): Uint8Array {
  const { keepDerivedFrom = false, keepScript = false } = options
  if ((keepDerivedFrom && keepScript) || !path.endsWith('.hesk')) return bytes
  if (bytes[bytes.findIndex((byte) => byte > 32)] !== 0x7b) return bytes
  let content: unknown
  try {
    content = JSON.parse(new TextDecoder().decode(bytes))
  } catch {
    console.warn(`[share] ${path} looks like a JSON .hesk but does not parse — shared unchanged.`)
    return bytes
  }
  const { derivedFrom, script, ...shared } = content as { derivedFrom?: unknown; script?: unknown }
  const kept = {
    ...shared,
    ...(keepDerivedFrom && derivedFrom !== undefined && { derivedFrom }),
    ...(keepScript && script !== undefined && { script }),
  }
  const isSame = Object.keys(kept).length === Object.keys(content as object).length
  return isSame ? bytes : new TextEncoder().encode(JSON.stringify(kept))
}
