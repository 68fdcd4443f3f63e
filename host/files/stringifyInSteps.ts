import { setImmediate as nextTurn } from 'node:timers/promises'
import { stripNullAttrsReplacer } from '../../src/services/projectFolder/versionedFileWriter.ts'

/** Half a frame at 120 per second. */
const LONGEST_TURN_MS = 4
/** Deep enough to reach single layers of a presentation. */
const STEP_DEPTH = 6

function* writePieces(value: unknown, depth: number, indent: string): Generator<string> {
  if (!depth || !value || typeof value !== 'object') {
    // Line breaks inside texts are escaped, so these are all from the layout.
    yield JSON.stringify(value, stripNullAttrsReplacer, 2).replaceAll('\n', `\n${indent}`)
    return
  }
  const isList = Array.isArray(value)
  const members = Object.entries(value)
    .map(([key, member]) => [key, isList ? member : stripNullAttrsReplacer(key, member)] as const)
    .filter(([, member]) => member !== undefined)
  const inner = `${indent}  `
  yield isList ? '[' : '{'
  for (const [index, [key, member]] of members.entries()) {
    yield `${index ? ',' : ''}\n${inner}${isList ? '' : `${JSON.stringify(key)}: `}`
    yield* writePieces(member, depth - 1, inner)
  }
  yield `${members.length ? `\n${indent}` : ''}${isList ? ']' : '}'}`
}

/**
 * The text of a project file, as `JSON.stringify` with two-space layout and without empty attributes would write
 * it, for data that came as JSON. A large presentation takes long: live frames pass through the host in between.
 */
export async function stringifyInSteps(value: unknown): Promise<string> {
  let text = ''
  let since = performance.now()
  for (const piece of writePieces(value, STEP_DEPTH, '')) {
    text += piece
    if (performance.now() - since < LONGEST_TURN_MS) continue
    await nextTurn()
    since = performance.now()
  }
  return text
}
