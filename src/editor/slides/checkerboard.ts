const squarePx = 8
const colors = { dark: ['#2a2a2a', '#3a3a3a'], light: ['#ffffff', '#d9d9d9'] }

/** What stands for "nothing here" behind a picture that can be seen through. */
export function createCheckerboardDataUrl(theme: keyof typeof colors = 'dark'): string {
  const [ground, square] = colors[theme]
  const squares = [0, squarePx].map(
    (at) => `<rect x="${at}" y="${at}" width="${squarePx}" height="${squarePx}" fill="${square}"/>`,
  )
  const size = `width="${2 * squarePx}" height="${2 * squarePx}"`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><rect ${size} fill="${ground}"/>${squares.join('')}</svg>`
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

export const transparencyBackdrop = `url("${createCheckerboardDataUrl()}")`
