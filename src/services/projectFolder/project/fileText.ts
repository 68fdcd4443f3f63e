import { joinParts } from '../../../../bridge/wire.ts'
import { createBreather } from '../../app/pageTime.ts'
import { stripNullAttrsReplacer } from '../versionedFileWriter.ts'

const slideBytes = new WeakMap<object, Uint8Array>()
const encoder = new TextEncoder()
const textOf = (value: unknown, indent: string): string | undefined =>
  JSON.stringify(value, stripNullAttrsReplacer, 2)?.replaceAll('\n', `\n${indent}`)

function bytesOfSlide(slide: unknown, isShared: boolean): Uint8Array {
  const isKept = isShared && typeof slide === 'object' && slide !== null
  const bytes = (isKept && slideBytes.get(slide)) || encoder.encode(textOf(slide, '    ') ?? 'null')
  if (isKept) slideBytes.set(slide, bytes)
  return bytes
}

async function partsOfSlides(slides: unknown[], isShared: boolean): Promise<Uint8Array[]> {
  const breathe = createBreather()
  const [first, next] = [encoder.encode('[\n    '), encoder.encode(',\n    ')]
  const parts: Uint8Array[] = []
  for (const slide of slides) {
    parts.push(parts.length ? next : first, bytesOfSlide(slide, isShared))
    await breathe()
  }
  return [...parts, encoder.encode(slides.length ? '\n  ]' : '[]')]
}

/**
 * The bytes of a project file, made slide by slide so that a large one never holds up the page. With `sharesSlides`
 * the caller promises never to write into a slide that it passes: unedited slides are then not made into text again.
 */
export async function encodeProjectFile(content: object, { sharesSlides = false } = {}): Promise<Uint8Array> {
  const parts: Uint8Array[] = []
  for (const [key, value] of Object.entries(content)) {
    const isSlides = key === 'slides' && Array.isArray(value)
    const text = isSlides ? '' : textOf(value, '  ')
    if (text === undefined) continue
    parts.push(encoder.encode(`${parts.length ? ',' : '{'}\n  ${JSON.stringify(key)}: ${text}`))
    if (isSlides) parts.push(...(await partsOfSlides(value as unknown[], sharesSlides)))
  }
  return joinParts([...parts, encoder.encode(parts.length ? '\n}' : '{}')])
}
