import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import { Editor } from '@tiptap/core'
import { strToU8, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { applyBlockStyle } from '../../src/services/document/editor/blockStyles.ts'
import {
  contentOf,
  documentExtensions,
  readDocumentContent,
} from '../../src/services/document/editor/documentSchema.ts'
import { applyHighlighterSelection } from '../../src/services/document/highlights/applyHighlighter.ts'
import { extractHighlights } from '../../src/services/document/highlights/highlightRuns.ts'
import { cleanPastedHtml } from '../../src/services/document/html/cleanPastedHtml.ts'
import {
  htmlBlockToNode,
  htmlInlineToNodes,
  htmlListItemToNode,
  htmlToDocumentNode,
  tidyForeignHtml,
} from '../../src/services/document/html/htmlToContent.ts'
import { extractPageMetadata } from '../../src/services/document/html/pageMetadata.ts'
import { importDocumentFile } from '../../src/services/document/import/importDocumentFile.ts'
import { documentToMarkdown, markdownToDocumentNode } from '../../src/services/document/markdown.ts'

const level = (depth: number, item: string) => `<ul class="lst-kix_a-${depth}"><li>${item}</li></ul>`
it.each([
  ['<p class="title"><span style="font-weight:700">Hi</span></p><p> </p>', '<h1>Hi</h1>'],
  ['<b style="font-weight:normal"><p onclick="x()">Hi<script>x()</script></p></b>', '<p>Hi</p>'],
  [
    '<a href="https://www.google.com/url?q=https://a.example/"><span style="text-decoration:underline">a</span></a>',
    '<a href="https://a.example/">a</a>',
  ],
  [
    level(0, 'a') + level(1, 'b') + level(1, 'c') + level(0, 'd'),
    '<ul><li>a<ul><li>b</li><li>c</li></ul></li><li>d</li></ul>',
  ],
])('cleans %s', (html, cleaned) => {
  expect(cleanPastedHtml(html)).toBe(cleaned)
})

it('turns the colours of a style sheet into highlights, grey ones into notes', () => {
  const sheet = '<style>.y{background-color:#ff0}.g{background-color:#ccc}.w{background-color:#fff}</style>'
  const spans = ['y">One', 'y">Two', 'w">Plain', 'g">Pause'].map((span) => `<p><span class="${span}</span></p>`)
  const runs = extractHighlights({ doc: htmlToDocumentNode(tidyForeignHtml(sheet + spans.join(''))) })
  expect(runs.map(({ type, text }) => `${type}: ${text}`)).toEqual(['slide: One\nTwo', 'note: Pause'])
})

it.each([
  ['<style>@page :first{margin:1px}@page{size:legal;margin-left:.5in}</style>', [816, 1344, 48]],
  ['<style>.b{padding:72pt 36pt;max-width:540pt}</style><body class="b">', [816, 1056, 48]],
  ['<p>Hi</p>', [816, 1056, 96]],
])('reads the page of %s', (html, expected) => {
  const { width, height, margins } = extractPageMetadata(html)
  expect([width, height, margins.left]).toEqual(expected)
})

it.each([
  '# Title\n\nSome **bold** and *slanted* \\*stars\\*\\\nnext line\n\n1\\. No list',
  '- [x] done\n- [ ] open',
  '1. one\n\n   - below\n\n> quoted\n>\n> twice\n\n```\na | b\n```',
  '| a | b\\|c |\n| --- | --- |\n| d |  |',
  '<mark data-highlight-type="title">**Grace**</mark>',
])('reads %j from Markdown and writes it back', (text) => {
  expect(documentToMarkdown(contentOf(markdownToDocumentNode(text)))).toBe(text)
})

it('moves a picture out of a line, where other writers put it, and keeps the words around it', () => {
  const line = [
    { type: 'text', text: 'a' },
    { type: 'image', attrs: { src: 'x.png' } },
    { type: 'text', text: 'b' },
  ]
  expect(readDocumentContent({ type: 'doc', content: [{ type: 'paragraph', content: line }] }).toString()).toBe(
    'doc(paragraph("a"), image, paragraph("b"))',
  )
})

const editorWith = (content: string) => new Editor({ content, extensions: documentExtensions() })
it('gives a style only to the line of a paragraph that the cursor is on', () => {
  const editor = editorWith('<p>a<br>b<br>c</p>')
  editor.commands.setTextSelection(4)
  applyBlockStyle(editor, 'quote')
  expect(editor.getHTML()).toBe('<p>a</p><blockquote><p>b</p></blockquote><p>c</p>')
})

it('keeps passages that are highlighted one after the other on slides of their own, and a pasted copy apart', () => {
  const editor = editorWith('<p>One</p><p>Two</p><p></p><p>x</p><pre><code>Pause</code></pre>')
  for (const [from, to] of [
    [1, 4],
    [6, 9],
    [17, 22],
  ] as const) {
    editor.commands.setTextSelection({ from, to })
    applyHighlighterSelection(editor, 'slide')
  }
  editor.view.dispatch(editor.state.tr.insert(14, editor.state.doc.slice(1, 4).content))
  const runs = extractHighlights(editor.state)
  expect(runs.map(({ type, text }) => `${type}: ${text}`)).toEqual(['slide: One\nTwo', 'slide: One', 'note: Pause'])
  expect([editor.state.doc.child(1).firstChild!.type.name, new Set(runs.map(({ id }) => id)).size]).toEqual([
    'slideBreak',
    3,
  ])
})

const markdownOf = async (file: File) => documentToMarkdown((await importDocumentFile(file)).content)
it('finds headings, lists and highlighted words in a PDF', async () => {
  const pdf = await PDFDocument.create()
  const [page, font] = [pdf.addPage(), pdf.embedStandardFont(StandardFonts.Helvetica)]
  const lines = ['Title', 'Some plain words with a highlighted phrase inside', 'iv. Psalm', 'v. Prayer', '- alone']
  lines.forEach((line, at) => page.drawText(line, { x: 72, y: 700 - 20 * at, size: at ? 12 : 24, font }))
  const [left, right] = [24, 42].map((length) => 72 + font.widthOfTextAtSize(lines[1]!.slice(0, length), 12)) as [
    number,
    number,
  ]
  const QuadPoints = [left, 692, right, 692, left, 676, right, 676]
  page.node.addAnnot(
    pdf.context.register(
      pdf.context.obj({ Subtype: 'Highlight', Rect: [left, 676, right, 692], C: [1, 1, 0], QuadPoints }),
    ),
  )
  const file = new File([new Uint8Array(await pdf.save())], 'Sunday_service--notes.pdf')
  expect((await importDocumentFile(file)).name).toBe('Sunday service notes')
  expect(await markdownOf(file)).toBe(
    '# Title\n\nSome plain words with a <mark data-highlight-type="slide">highlighted phrase</mark> inside\n\n1. Psalm\n2. Prayer\n\n\\- alone',
  )
})

it('keeps the highlights of a Word document', async () => {
  const run = (color: string) =>
    `<w:p><w:r><w:rPr><w:highlight w:val="${color}"/></w:rPr><w:t>${color}</w:t></w:r></w:p>`
  const body = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${run('yellow')}${run('lightGray')}</w:body></w:document>`
  const file = new File([new Uint8Array(zipSync({ 'word/document.xml': strToU8(body) }))], 'notes.docx')
  expect(await markdownOf(file)).toBe(
    '<mark data-highlight-type="slide">yellow</mark>\n\n<mark data-highlight-type="note">lightGray</mark>',
  )
})

it.each([
  ['notes.doc', 'unsupported_extension', 'Open in Word and Save As .docx, then try again'],
  ['notes.xyz', 'unsupported_extension', undefined],
  ['notes.docx', 'corrupt_file', undefined],
])('refuses %s', async (name, code, hint) => {
  await expect(importDocumentFile(new File(['words'], name))).rejects.toMatchObject({ code, hint })
})

it('reads single elements of a page', () => {
  const element = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.firstElementChild!
  const tasks = htmlBlockToNode(element('<ul><li><input type="checkbox" checked> Pray</li></ul>'))
  expect(tasks).toMatchObject({ type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: true } }] })
  expect(htmlBlockToNode(element('<video></video>'))).toBeNull()
  const item = htmlListItemToNode(element('<ul><li>One<ul><li>Two</li></ul></li></ul>').firstElementChild!)
  expect(item.content!.map(({ type }) => type)).toEqual(['paragraph', 'bulletList'])
  const [words] = htmlInlineToNodes(element('<em>Grace</em>'), [{ type: 'bold' }])
  expect(words).toMatchObject({ text: 'Grace', marks: [{ type: 'bold' }, { type: 'italic' }] })
})
