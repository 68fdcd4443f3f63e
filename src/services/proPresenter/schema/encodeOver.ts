import { BinaryReader, BinaryWriter, WireType } from '@bufbuild/protobuf/wire'
import type { MessageCodec } from './fields.ts'
import { Cue, Presentation } from './presentation.ts'

/** The outermost fields of a message, each with its tag. */
function fieldsOf(message: Uint8Array): Uint8Array[] {
  const reader = new BinaryReader(message)
  const fields: Uint8Array[] = []
  while (reader.pos < reader.len) {
    const start = reader.pos
    const tag = reader.uint32()
    if (tag === 0 || (tag & 7) === WireType.EndGroup) break
    reader.skip(tag & 7, tag >>> 3)
    fields.push(message.subarray(start, reader.pos))
  }
  return fields
}

const letters = new TextDecoder('latin1')
type Change = (field: Uint8Array) => Uint8Array

/** The message with each field that is as in `source` taken from there. */
function splice<M>(codec: MessageCodec<M>, source: Uint8Array, message: M, change: Change = (field) => field) {
  const written = (field: Uint8Array) => letters.decode(codec.encode(codec.decode(field)).finish())
  const untouched = new Map(fieldsOf(source).map((field) => [written(field), field]))
  const writer = new BinaryWriter()
  for (const field of fieldsOf(codec.encode(message).finish()))
    writer.raw(untouched.get(letters.decode(field)) ?? change(field))
  return writer.finish()
}

const cueTag = 13 * 8 + WireType.LengthDelimited
function cueIn(field: Uint8Array): Uint8Array | undefined {
  const reader = new BinaryReader(field)
  return reader.uint32() === cueTag ? reader.bytes() : undefined
}

/**
 * Writes a changed presentation. Slides, actions and all else that is as in `source` stay there byte for byte, also where
 * ProPresenter means something else by a field than the tables say.
 */
export function encodeOver(source: Uint8Array, presentation: Presentation): Uint8Array<ArrayBuffer> {
  const cues = new Map(
    fieldsOf(source).flatMap((field) => {
      const cue = cueIn(field)
      return cue ? [[Cue.decode(cue).uuid?.string, cue] as const] : []
    }),
  )
  return splice(Presentation, source, presentation, (field) => {
    const cue = cueIn(field)
    const now = cue && Cue.decode(cue)
    const old = cues.get(now?.uuid?.string)
    return now && old
      ? new BinaryWriter()
          .uint32(cueTag)
          .bytes(splice(Cue, old, now))
          .finish()
      : field
  })
}
