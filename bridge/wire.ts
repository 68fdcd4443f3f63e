/**
 * How a call crosses between page and host: one binary frame with a JSON head and the byte buffers behind it,
 * so that pixels and files are never turned into text.
 */

export type WireFrame =
  | { kind: 'request'; id: number; channel: string; values: unknown[] }
  | { kind: 'answer'; id: number; value?: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'message'; channel: string; values: unknown[] }
  | { kind: 'push'; channel: string; values: unknown[] }

/** Stands for what JSON can't carry: the number of a buffer, or the name of a value such as "-Infinity". */
const markKey = '\u0000mark'
const encoder = new TextEncoder()
const decoder = new TextDecoder()

function asBytes(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  if (value instanceof ArrayBuffer) return new Uint8Array(value)
  return null
}

function numbers(...values: number[]): Uint8Array {
  const view = new DataView(new ArrayBuffer(4 * values.length))
  for (const [index, value] of values.entries()) view.setUint32(4 * index, value)
  return new Uint8Array(view.buffer)
}
const isOddNumber = (value: unknown) => typeof value === 'number' && !Number.isFinite(value)

const headBytes = 12
/** From here on, a copy costs more than a part of its own. */
const ownPartBytes = 64 * 1024

export function joinParts(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.byteLength, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.byteLength
  }
  return joined
}

function listPieces(frame: WireFrame): Uint8Array[] {
  const buffers: Uint8Array[] = []
  let marks = 0
  const callValues = 'values' in frame ? frame.values : null
  const json = JSON.stringify(frame, (_key, value: unknown) => {
    if (!value || typeof value !== 'object') return value
    // Taken out with their holder: Node's Buffer would turn itself into a list of numbers first.
    let lifted = value as Record<string, unknown>
    for (const key in lifted) {
      const bytes = asBytes(lifted[key])
      // Silence is minus infinity decibels. A missing argument that arrives as null gets no default.
      const isOdd = isOddNumber(lifted[key]) || (lifted[key] === undefined && value === callValues)
      if (!bytes && !isOdd) continue
      if (lifted === value) lifted = (Array.isArray(value) ? [...(value as unknown[])] : { ...value }) as typeof lifted
      lifted[key] = { [markKey]: bytes ? buffers.length : String(lifted[key]) }
      marks++
      if (bytes) buffers.push(bytes)
    }
    return lifted
  })
  const head = encoder.encode(json)
  return [
    numbers(head.byteLength, buffers.length, marks),
    head,
    ...buffers.flatMap((bytes) => [numbers(bytes.byteLength), bytes]),
  ]
}

export const encodeFrame = (frame: WireFrame): Uint8Array<ArrayBuffer> => joinParts(listPieces(frame))

/**
 * The frame in the parts in which to send it. A film's picture or a font stands in it as it is: to copy it would
 * hold up the host. It must not change until it is sent.
 */
export function encodeParts(frame: WireFrame): Uint8Array[] {
  const parts: Uint8Array[] = []
  let small: Uint8Array[] = []
  const endSmall = () => {
    if (small.length) parts.push(joinParts(small))
    small = []
  }
  for (const piece of listPieces(frame)) {
    if (piece.byteLength < ownPartBytes) small.push(piece)
    else {
      endSmall()
      parts.push(piece)
    }
  }
  endSmall()
  return parts
}

export function decodeFrame(data: Uint8Array): WireFrame {
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength)
  const headLength = view.getUint32(0)
  const count = view.getUint32(4)
  const json = decoder.decode(data.subarray(headBytes, headBytes + headLength))
  if (!view.getUint32(8)) return JSON.parse(json) as WireFrame
  const buffers: Uint8Array[] = []
  for (let at = headBytes + headLength; buffers.length < count;) {
    const length = view.getUint32(at)
    // A copy: the receiver owns its bytes, and the frame's memory can go.
    buffers.push(data.slice(at + 4, at + 4 + length))
    at += 4 + length
  }
  return JSON.parse(json, (_key, value: unknown) => {
    const mark = value && typeof value === 'object' ? (value as Record<string, unknown>)[markKey] : undefined
    if (mark === undefined) return value
    return typeof mark === 'number' ? buffers[mark] : mark === 'undefined' ? undefined : Number(mark)
  }) as WireFrame
}

/** Missing arguments at the end stay missing, so that a handler's defaults apply. */
export function trimMissing(values: unknown[]): unknown[] {
  let length = values.length
  while (length && values[length - 1] === undefined) length--
  return values.slice(0, length)
}
