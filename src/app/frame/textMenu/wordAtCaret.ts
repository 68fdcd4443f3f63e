export interface Word {
  text: string
  /** As if the person had typed it over: one step for undo. */
  replaceWith(other: string): void
}

function findWord(text: string, offset: number) {
  const words = text.matchAll(/\p{L}+(?:['’]\p{L}+)*/gu)
  const found = Array.from(words).find(({ index, 0: word }) => index <= offset && offset <= index + word.length)
  return found && { text: found[0], start: found.index, end: found.index + found[0].length }
}
const typeOver = (select: () => void) => (other: string) => {
  select()
  document.execCommand('insertText', false, other)
}

/** A right click has put the caret where it pointed. */
export function wordAtCaret(field: HTMLElement): Word | null {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    const holdsWords = ['text', 'search', 'textarea'].includes(field.type)
    const word = holdsWords && findWord(field.value, field.selectionStart ?? 0)
    return word ? { text: word.text, replaceWith: typeOver(() => field.setSelectionRange(word.start, word.end)) } : null
  }
  const selection = getSelection()
  const node = selection?.anchorNode
  const word = node instanceof Text && findWord(node.data, selection!.anchorOffset)
  if (!word) return null
  return { text: word.text, replaceWith: typeOver(() => selection!.setBaseAndExtent(node, word.start, node, word.end)) }
}
