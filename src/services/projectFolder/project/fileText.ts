import { createBreather } from '../../app/pageTime.ts'
import { stripNullAttrsReplacer } from '../versionedFileWriter.ts'

const slideTexts = new WeakMap<object, string>()
const textOf = (value: unknown, indent: string): string | undefined =>
  JSON.stringify(value, stripNullAttrsReplacer, 2)?.replaceAll('\n', `\n${indent}`)

function slideText(slide: object, isShared: boolean): string {
  const text = (isShared && slideTexts.get(slide)) || (textOf(slide, '    ') ?? 'null')
  if (isShared) slideTexts.set(slide, text)
  return text
}

async function slidesText(slides: unknown[], isShared: boolean): Promise<string> {
  if (!slides.length) return '[]'
  const breathe = createBreather()
  const texts: string[] = []
  for (const slide of slides) {
    texts.push(slide && typeof slide === 'object' ? slideText(slide, isShared) : 'null')
    await breathe()
  }
  return `[\n    ${texts.join(',\n    ')}\n  ]`
}

/**
 * The bytes of a project file, made slide by slide so that a large one never holds up the page. With `sharesSlides`
 * the caller promises never to write into a slide that it passes: unedited slides are then not turned into text again.
 */
export async function encodeProjectFile(content: object, { sharesSlides = false } = {}): Promise<Uint8Array> {
  const lines: string[] = []
  for (const [key, value] of Object.entries(content)) {
    const isSlides = key === 'slides' && Array.isArray(value)
    const text = isSlides ? await slidesText(value as unknown[], sharesSlides) : textOf(value, '  ')
    if (text !== undefined) lines.push(`  ${JSON.stringify(key)}: ${text}`)
  }
  return new TextEncoder().encode(lines.length ? `{\n${lines.join(',\n')}\n}` : '{}')
}
