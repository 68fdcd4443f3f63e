export const uyvyWidth = (width: number): number => width - (width % 2)

/** The shares of red and blue in the brightness. */
const colorimetries = { bt709: [0.2126, 0.0722], bt601: [0.299, 0.114] } as const

/** Studio range; two pixels share their colour. */
export function bgraToUyvy(
  bgra: Uint8Array,
  width: number,
  height: number,
  colorimetry: keyof typeof colorimetries = height >= 720 ? 'bt709' : 'bt601',
): Uint8Array {
  const [red, blue] = colorimetries[colorimetry]
  const brightness = (at: number) => blue * bgra[at]! + (1 - red - blue) * bgra[at + 1]! + red * bgra[at + 2]!
  const uyvy = new Uint8Array(uyvyWidth(width) * height * 2)
  let to = 0
  for (let row = 0; row < height; row++) {
    for (let at = row * width * 4, end = at + uyvyWidth(width) * 4; at < end; at += 8) {
      const [first, second] = [brightness(at), brightness(at + 4)]
      const sum = first + second
      uyvy[to++] = Math.round(128 + ((bgra[at]! + bgra[at + 4]! - sum) * 56) / 255 / (1 - blue))
      uyvy[to++] = Math.round(16 + (first * 219) / 255)
      uyvy[to++] = Math.round(128 + ((bgra[at + 2]! + bgra[at + 6]! - sum) * 56) / 255 / (1 - red))
      uyvy[to++] = Math.round(16 + (second * 219) / 255)
    }
  }
  return uyvy
}

/** In place. Receivers take straight alpha. */
export function unpremultiplyBGRA(bgra: Uint8Array): void {
  for (let at = 0; at < bgra.length; at += 4) {
    const alpha = bgra[at + 3]!
    if (alpha === 0 || alpha === 255) continue
    for (let part = at; part < at + 3; part++) bgra[part] = Math.min(255, (bgra[part]! * 255) / alpha + 0.5)
  }
}
