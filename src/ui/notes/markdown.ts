import DOMPurify from 'dompurify'
import { Marked } from 'marked'

const escaped: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
/** Markup in the notes is shown as the text that it is: only the notes' own formatting counts. */
const html = ({ text }: { text: string }) => text.replace(/[&<>]/g, (character) => escaped[character]!)
const markdown = new Marked({ breaks: true, gfm: true, renderer: { html } })

/** As safe HTML. */
export const renderMarkdown = (notes: string): string =>
  DOMPurify.sanitize(markdown.parse(notes, { async: false }), { FORBID_TAGS: ['img', 'style', 'form'] })
