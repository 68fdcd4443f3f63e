import type { Node } from '@tiptap/pm/model'
import { containsReference, splitBlockByKind } from '../../../content/pour/textKinds.ts'
import type { HighlightType } from './highlightTypes.ts'

export type BlockKind =
  | 'heading1'
  | 'heading2'
  | 'heading3'
  | 'blockquote'
  | 'list'
  | 'codeBlock'
  | 'horizontalRule'
  | 'paragraph'
export interface Detection {
  primaryType: HighlightType
  toastMessage: string
}

const kindsOfNodes: Record<string, BlockKind> = {
  blockquote: 'blockquote',
  bulletList: 'list',
  orderedList: 'list',
  taskList: 'list',
  codeBlock: 'codeBlock',
  horizontalRule: 'horizontalRule',
  paragraph: 'paragraph',
}
const headingKinds: Record<number, BlockKind> = { 1: 'heading1', 2: 'heading2' }

export function collectBlockKinds(doc: Node, from: number, to: number): BlockKind[] {
  const kinds: BlockKind[] = []
  doc.nodesBetween(from, to, ({ type, attrs }) => {
    const kind =
      type.name === 'heading' ? (headingKinds[attrs['level'] as number] ?? 'heading3') : kindsOfNodes[type.name]
    if (kind) kinds.push(kind)
    return !kind
  })
  return kinds
}

const scripture: Detection = { primaryType: 'scripture', toastMessage: 'Scripture detected' }
const quote: Detection = { primaryType: 'quote', toastMessage: 'Quote detected' }
const subtitle: Detection = { primaryType: 'subtitle', toastMessage: 'Subtitle detected' }
const bullets: Detection = { primaryType: 'bullets', toastMessage: 'Bullet list detected' }
const byKind: Partial<Record<BlockKind, Detection>> = {
  heading1: { primaryType: 'title', toastMessage: 'Title detected' },
  heading2: subtitle,
  heading3: subtitle,
  blockquote: quote,
  list: bullets,
  codeBlock: { primaryType: 'note', toastMessage: 'Code block saved as a presenter note' },
}

const endsInSource = (text: string, kind: string) => splitBlockByKind(text, kind).length > 1
const isScripture = (text: string) => containsReference(text) && endsInSource(text, 'scripture')

export const bulletMarker = /^\s*[-*•–]\s+/
function detectFromText(text: string): Detection | null {
  const lines = text.split('\n').filter((line) => line.trim())
  if (lines.length > 1 && lines.every((line) => bulletMarker.test(line))) return bullets
  if (isScripture(text)) return scripture
  return endsInSource(text, 'quote') ? quote : null
}

function detectHighlightTypeForBlock(text: string, kind: BlockKind): Detection | null {
  return kind === 'blockquote' && isScripture(text) ? scripture : (byKind[kind] ?? null)
}

/** A list with the line that leads into it is a list; other mixtures are told by their words. */
export function detectHighlightType(text: string, kinds: readonly BlockKind[] = []): Detection | null {
  const [first] = kinds
  const isOneKind = first && kinds.every((kind) => kind === first)
  if (isOneKind) return detectHighlightTypeForBlock(text, first) ?? detectFromText(text)
  return kinds.at(-1) === 'list' ? bullets : detectFromText(text)
}
