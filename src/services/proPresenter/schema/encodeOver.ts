import { BinaryReader, WireType } from '@bufbuild/protobuf/wire'
import { Presentation } from './presentation.ts'

/** The outermost fields of a file, each with its tag. */
function fieldsOf(file: Uint8Array): Uint8Array[] {
  const reader = new BinaryReader(file)
  const fields: Uint8Array[] = []
  while (reader.pos < reader.len) {
    const start = reader.pos
    const tag = reader.uint32()
    if (tag === 0 || (tag & 7) === WireType.EndGroup) break
    reader.skip(tag & 7, tag >>> 3)
    fields.push(file.subarray(start, reader.pos))
  }
  return fields
}
const letters = new TextDecoder('latin1')

/**
 * Writes a changed presentation. Cues, groups and all else that is as in `source` stay there byte for byte, also where
 * ProPresenter means something else by a field than the tables say.
 */
export function encodeOver(source: Uint8Array, presentation: Presentation): Uint8Array<ArrayBuffer> {
  const written = (field: Uint8Array) => letters.decode(Presentation.encode(Presentation.decode(field)).finish())
  const untouched = new Map(fieldsOf(source).map((field) => [written(field), field]))
  const fields = fieldsOf(Presentation.encode(presentation).finish())
  const file = new Uint8Array(source.length + fields.reduce((length, field) => length + field.length, 0))
  let length = 0
  for (const field of fields.map((one) => untouched.get(letters.decode(one)) ?? one)) {
    file.set(field, length)
    length += field.length
  }
  return file.slice(0, length)
}
