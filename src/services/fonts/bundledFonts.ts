import arimo400 from '@fontsource/arimo/files/arimo-latin-400-normal.woff2?url'
import arimo700 from '@fontsource/arimo/files/arimo-latin-700-normal.woff2?url'
import inter400 from '@fontsource/inter/files/inter-latin-400-normal.woff2?url'
import inter700 from '@fontsource/inter/files/inter-latin-700-normal.woff2?url'

/** Shipped with the program, so that a slide looks the same on every machine. */
const shipped: Record<string, Record<number, string>> = {
  Arial: { 400: arimo400, 700: arimo700 },
  Inter: { 400: inter400, 700: inter700 },
}
const loads = new Map<string, Promise<boolean>>()

/** Resolves once the face can be drawn; false when there is none. */
export function ensureFontReady(family: string, weight: number | string = 400, style = 'normal'): Promise<boolean> {
  const nearest = Number(weight) >= 600 || weight === 'bold' ? 700 : 400
  const address = shipped[family]?.[nearest]
  if (!address) return Promise.resolve(false)
  const key = `${family}|${nearest}|${style}`
  const load =
    loads.get(key) ??
    new FontFace(family, `url(${address})`, { weight: String(nearest) }).load().then((face) => {
      document.fonts.add(face)
      return true
    })
  loads.set(key, load)
  return load
}
