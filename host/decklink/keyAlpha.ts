import type { PaintFrame } from '../orvane/paintFrame.ts'

const probeEveryBytes = 64 * 4

/** A copy. */
export function premultiplyBGRA(bgra: Uint8Array): Uint8Array {
  const copy = Uint8Array.from(bgra)
  for (let at = 0; at < copy.length; at += 4) {
    const alpha = copy[at + 3]!
    if (alpha === 0 || alpha === 255) continue
    for (let part = at; part < at + 3; part++) copy[part] = (copy[part]! * alpha) / 255
  }
  return copy
}

/** Tells the log whether a key that is solid white was lost before the card or in it. */
export function probeKeyAlpha(frame: PaintFrame, transport: string): void {
  let [least, clear, sampled] = [255, 0, 0]
  try {
    const bgra = frame.bitmap()
    for (let at = 3; at < bgra.length; at += probeEveryBytes, sampled++) {
      least = Math.min(least, bgra[at]!)
      if (bgra[at] === 0) clear++
    }
  } catch (error) {
    return console.warn('[decklink] key alpha probe could not read the frame:', error)
  }
  if (least < 255)
    console.log(`[decklink] external key alpha OK — min ${least}, ${clear}/${sampled} fully clear (${transport}).`)
  else
    console.error(
      `[decklink] EXTERNAL KEY: every sampled pixel is opaque (${sampled} sampled, ${transport}) — the key will be a solid white frame. The alpha was already gone before the card.`,
    )
}
