/*
 * Turns a document's stored content into HTML, either as bare markup or as a complete page that
 * carries its pictures with it. Both ways serialize through the editor's schema into a separate
 * parsed document; the page version then replaces videos, fills empty paragraphs, embeds pictures
 * and adds credits for the quoted translations.
 */
import { DOMSerializer } from '@tiptap/pm/model'
import type { EditorDocument, RichTextNode } from '../../../model/records.ts'
import { toDataUrl } from '../../projectFolder/storage/dataUrl.ts'
import { documentSchema, readDocumentContent } from '../editor/documentSchema.ts'
import { currentMediaAddress } from '../editor/mediaNodes.ts'
import { escapeHtml } from '../html/escapeHtml.ts'

/**
 * Goes through the whole tree, a node before its children, so the credits follow the order of the
 * text once repeats are dropped.
 */
const translationsOf = ({ attrs, content = [] }: RichTextNode): string[] => [
  ...(typeof attrs?.['scriptureTranslation'] === 'string' ? [attrs['scriptureTranslation']] : []),
  ...content.flatMap(translationsOf),
]
/** What the document owes to those whose words it quotes. */
export const creditLinesOf = (content: RichTextNode): string[] =>
  [...new Set(translationsOf(content))].map(
    (name) => `Scripture quotations marked (${name}) are from that translation of the Bible.`,
  )
export const creditFooterHtml = (lines: readonly string[]): string =>
  lines.length
    ? `<footer style="margin-top: 2em; font-size: 0.75em; color: #666">${lines.map(escapeHtml).join('<br>')}</footer>`
    : ''

/** A picture of the project goes into the page itself: nobody else can follow its address. */
async function embedPicture(picture: HTMLImageElement): Promise<void> {
  const { assetHash } = picture.dataset
  // A picture without an asset hash keeps its address as it is.
  if (!assetHash) return
  const blob = await (
    await fetch(await currentMediaAddress({ src: picture.getAttribute('src') ?? '', assetHash }))
  ).blob()
  picture.src = toDataUrl(new Uint8Array(await blob.arrayBuffer()), blob.type)
}

/**
 * Elements are made by the given page, not by the one on screen, so building them does not start
 * loading their media.
 */
const fragmentOf = (content: RichTextNode, page: Document) =>
  DOMSerializer.fromSchema(documentSchema()).serializeFragment(readDocumentContent(content).content, { document: page })

/** The markup alone, with media as the document names them. */
export function documentNodeToHtml(content: RichTextNode): string {
  const page = new DOMParser().parseFromString('', 'text/html')
  page.body.append(fragmentOf(content, page))
  return page.body.innerHTML
}

/** In a page of its own, which loads nothing. A video is its name, or a link where it has an address. */
export async function documentElement(content: RichTextNode): Promise<HTMLElement> {
  const page = new DOMParser().parseFromString('', 'text/html')
  page.body.append(fragmentOf(content, page))
  // This list does not change while videos are replaced, so the loop skips none.
  for (const video of page.querySelectorAll('video')) {
    const { sourceUrl = '' } = video.dataset
    const [line, name] = [page.createElement('p'), page.createElement('a')]
    name.textContent = `▶ ${video.title || 'Video'}`
    // Other addresses are not linked; the name then stands in an anchor without href.
    if (/^https?:/.test(sourceUrl)) name.href = sourceUrl
    line.append(name)
    video.replaceWith(line)
  }
  // An empty paragraph would collapse to no height in a browser; the line break keeps its line.
  for (const empty of page.querySelectorAll('p:empty')) empty.append(page.createElement('br'))
  const lost = (error: unknown) => console.warn('[documents] A picture could not be read:', error)
  // Each picture catches its own error, so one that fails keeps its address and the others are
  // still embedded.
  await Promise.all(Array.from(page.images, (picture) => embedPicture(picture).catch(lost)))
  return page.body
}

export async function documentToHtmlPage({ name, content }: Pick<EditorDocument, 'name' | 'content'>): Promise<string> {
  // The credits come from the content, because their names are gathered from its attributes rather
  // than from the finished markup.
  const body = (await documentElement(content)).innerHTML + creditFooterHtml(creditLinesOf(content))
  const head = `<head><meta charset="utf-8"><title>${escapeHtml(name || 'Untitled')}</title></head>`
  return ['<!DOCTYPE html>', '<html>', head, '<body>', body, '</body>', '</html>'].join('\n')
}
