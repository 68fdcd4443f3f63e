/** For pages that may not use the clipboard: the copy command takes what is selected. */
function copySelected(text: string): boolean {
  const area = document.createElement('textarea')
  area.value = text
  Object.assign(area.style, { position: 'fixed', left: '-9999px', top: '-9999px' })
  document.body.append(area)
  try {
    area.focus()
    area.select()
    return document.execCommand('copy')
  } finally {
    area.remove()
  }
}

/** Whether the text reached the clipboard. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch (error) {
    console.error('Failed to copy text to clipboard:', error)
  }
  try {
    return copySelected(text)
  } catch (error) {
    console.error('Fallback clipboard copy also failed:', error)
    return false
  }
}
