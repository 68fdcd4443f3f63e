import * as encoding from 'lib0/encoding'
import * as Y from 'yjs'

type Struct = Y.Item | Y.GC
/** Read within a small part of a frame. */
const structsPerPart = 300

/** Everything that must be there before this can be: its neighbours when it was made, and what holds it. */
function needsOf(struct: Struct): (Y.ID | null | undefined)[] {
  if (!(struct instanceof Y.Item)) return []
  const parent = struct.parent as Y.AbstractType<unknown> | null
  return [struct.origin, struct.rightOrigin, parent?._item?.id]
}

function encodePart(structs: readonly Struct[]): Uint8Array {
  const encoder = new Y.UpdateEncoderV1()
  const { client, clock } = structs[0]!.id
  // One editor's changes, from this one on.
  for (const count of [1, structs.length, client, clock]) encoding.writeVarUint(encoder.restEncoder, count)
  for (const struct of structs) struct.write(encoder, 0)
  // Nothing is deleted here.
  encoding.writeVarUint(encoder.restEncoder, 0)
  return encoder.toUint8Array()
}

interface Editor {
  client: number
  structs: readonly Struct[]
  next: number
}

/** As many of an editor's changes as can be read by now. `read` holds how far each editor's were written before. */
function nextPart(editor: Editor, read: Map<number, number>): Uint8Array | null {
  const { client, structs, next: start } = editor
  const isThere = (id: Y.ID | null | undefined) => !id || id.client === client || id.clock < (read.get(id.client) ?? 0)
  const end = Math.min(structs.length, start + structsPerPart)
  while (editor.next < end && needsOf(structs[editor.next]!).every(isThere)) editor.next++
  if (editor.next === start) return null
  const { id, length } = structs[editor.next - 1]!
  read.set(client, id.clock + length)
  return encodePart(structs.slice(start, editor.next))
}

/**
 * The document as updates that are applied one after the other, none of which waits for a later one. As a single update, a
 * large document would keep the window from drawing while it is read.
 */
export function encodeInParts(doc: Y.Doc): Uint8Array[] {
  const parts: Uint8Array[] = []
  const read = new Map<number, number>()
  const editors = Array.from(doc.store.clients, ([client, structs]): Editor => ({ client, structs, next: 0 }))
  let before: number
  do {
    before = parts.length
    for (const editor of editors)
      for (let part = nextPart(editor, read); part; part = nextPart(editor, read)) parts.push(part)
  } while (parts.length > before)
  // What was deleted, and whatever is left.
  return [...parts, Y.encodeStateAsUpdate(doc, encodeStateVector(read))]
}

function encodeStateVector(read: ReadonlyMap<number, number>): Uint8Array {
  const encoder = encoding.createEncoder()
  encoding.writeVarUint(encoder, read.size)
  for (const entry of read) for (const value of entry) encoding.writeVarUint(encoder, value)
  return encoding.toUint8Array(encoder)
}
