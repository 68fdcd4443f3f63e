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

/** One editor's changes, from this one of them on. */
function encodePart(structs: readonly Struct[], { client, clock }: Y.ID): Uint8Array {
  const encoder = new Y.UpdateEncoderV1()
  for (const count of [1, structs.length, client, clock]) encoding.writeVarUint(encoder.restEncoder, count)
  for (const [index, struct] of structs.entries()) struct.write(encoder, index ? 0 : clock - struct.id.clock)
  // Nothing is deleted here.
  encoding.writeVarUint(encoder.restEncoder, 0)
  return encoder.toUint8Array()
}

/** As many of an editor's changes as can be read by now. `read` holds how far each editor's were written before. */
function nextPart({ store }: Y.Doc, client: number, read: Map<number, number>): Uint8Array | null {
  const clock = read.get(client) ?? 0
  const structs = store.clients.get(client)!
  const isThere = (id: Y.ID | null | undefined) => !id || id.client === client || id.clock < (read.get(id.client) ?? 0)
  // Looked for each time: edits made since the last part split and join what is there.
  const start = Y.findIndexSS(structs, clock)
  const most = Math.min(structs.length, start + structsPerPart)
  let end = start
  while (end < most && needsOf(structs[end]!).every(isThere)) end++
  if (end === start) return null
  const { id, length } = structs[end - 1]!
  read.set(client, id.clock + length)
  return encodePart(structs.slice(start, end), Y.createID(client, clock))
}

/**
 * The document as updates that are applied one after the other, none of which waits for a later one. As a single update, a
 * large document would keep the window from drawing while it is read. The document may be edited between the steps: the
 * last part, which is returned, completes them to what it holds at that moment.
 */
export function* encodeInParts(doc: Y.Doc): Generator<Uint8Array, Uint8Array, void> {
  const read = new Map<number, number>()
  // Not further: steps that followed the edits made between them might never end.
  const goals = Array.from(doc.store.clients.keys(), (client) => ({ client, clock: Y.getState(doc.store, client) }))
  let isGrowing = true
  while (isGrowing) {
    isGrowing = false
    for (const { client, clock } of goals)
      while ((read.get(client) ?? 0) < clock) {
        const part = nextPart(doc, client, read)
        if (!part) break
        isGrowing = true
        yield part
      }
  }
  return Y.encodeStateAsUpdate(doc, encodeStateVector(read))
}

function encodeStateVector(read: ReadonlyMap<number, number>): Uint8Array {
  const encoder = encoding.createEncoder()
  encoding.writeVarUint(encoder, read.size)
  for (const entry of read) for (const value of entry) encoding.writeVarUint(encoder, value)
  return encoding.toUint8Array(encoder)
}
