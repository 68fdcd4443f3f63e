/**
 * Turns bytes into base64 text and back through strings that hold one byte per character, which is
 * the form that btoa and atob work with.
 */
export function toBase64(bytes: Uint8Array): string {
  let text = ''
  // More arguments than this overflow the stack.
  const step = 0x8000
  for (let at = 0; at < bytes.length; at += step) text += String.fromCharCode(...bytes.subarray(at, at + step))
  return btoa(text)
}
export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))
export const toDataUrl = (bytes: Uint8Array, type: string): string => `data:${type};base64,${toBase64(bytes)}`
