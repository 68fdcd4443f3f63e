import encodeQR from 'qr'

const palette = { ink: '#111010', paper: '#F4F2F0', accent: '#DC2630' }
const QUIET_ZONE = 4
const FINDER = 7
const LARGEST_EDGE = 4096
type Theme = 'light' | 'dark'

const round = (value: number) => Math.round(value * 100) / 100

function roundedSquare(x: number, y: number, side: number, wanted: number): string[] {
  const radius = Math.min(wanted, side / 2)
  const [near, far] = [radius, side - radius]
  const bulge = (value: number) => radius * Math.sign(value) * Math.sqrt(Math.abs(value))
  const corners = [
    [far, near],
    [far, far],
    [near, far],
    [near, near],
  ] as const
  const arcs = corners.flatMap(([across, down], corner) =>
    Array.from({ length: 13 }, (_, step) => {
      const angle = ((corner - 1 + step / 12) * Math.PI) / 2
      return [across + bulge(Math.cos(angle)), down + bulge(Math.sin(angle))] as const
    }),
  )
  return [[side / 2, 0] as const, ...arcs].map(([across, down]) => `${round(x + across)} ${round(y + down)}`)
}
const path = (points: string[]) => `M${points.join('L')}Z`

function finderPattern(x: number, y: number, scale: number): string {
  const square = (inset: number, radius: number) =>
    roundedSquare(x + inset * scale, y + inset * scale, (FINDER - 2 * inset) * scale, radius * scale)
  // The inner square runs the other way round, and so cuts a hole.
  return `<path d="${path(square(0, 2.1))}${path(square(1, 1.5).toReversed())}"/><path d="${path(square(2, 0.9))}"/>`
}

/** The code in round dots, with the accent in its middle. The strongest error correction makes up for that hole. */
export function drawJoinQr(text: string, targetEdge = 1024, theme: Theme = 'light'): { svg: string; edge: number } {
  const modules = encodeQR(text, 'raw', { ecc: 'high', border: 1 })
    .slice(1, -1)
    .map((row) => row.slice(1, -1))
  const size = modules.length
  const across = size + 2 * QUIET_ZONE
  const scale = Math.min(Math.max(1, Math.floor(LARGEST_EDGE / across)), Math.max(4, Math.floor(targetEdge / across)))
  const edge = across * scale
  const [dots, ground] = theme === 'dark' ? [palette.paper, palette.ink] : [palette.ink, palette.paper]
  const isFar = (index: number) => index >= size - FINDER
  const circles = modules.flatMap((cells, row) =>
    cells.map((isDark, column) => {
      const isOfFinder = (row < FINDER && (column < FINDER || isFar(column))) || (isFar(row) && column < FINDER)
      const isInHole = Math.hypot(column + 0.5 - size / 2, row + 0.5 - size / 2) < 3.75
      const place = (index: number) => round((QUIET_ZONE + index + 0.5) * scale)
      return isDark && !isOfFinder && !isInHole
        ? `<circle cx="${place(column)}" cy="${place(row)}" r="${round(0.42 * scale)}"/>`
        : ''
    }),
  )
  const [near, far] = [QUIET_ZONE * scale, (QUIET_ZONE + size - FINDER) * scale]
  const finders = finderPattern(near, near, scale) + finderPattern(far, near, scale) + finderPattern(near, far, scale)
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${edge}" height="${edge}" viewBox="0 0 ${edge} ${edge}"><rect width="${edge}" height="${edge}" rx="${2 * scale}" fill="${ground}"/><g fill="${dots}">${circles.join('')}${finders}</g><circle cx="${edge / 2}" cy="${edge / 2}" r="${2.5 * scale}" fill="${palette.accent}"/></svg>`
  return { svg, edge }
}

/** A PNG; the drawing itself where there is no page to draw it in. */
export async function renderJoinQrDataUrl(text: string, targetEdge?: number, theme?: Theme): Promise<string> {
  const { svg, edge } = drawJoinQr(text, targetEdge, theme)
  const drawing = `data:image/svg+xml;base64,${btoa(svg)}`
  try {
    const image = Object.assign(new Image(), { src: drawing })
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), { width: edge, height: edge })
    canvas.getContext('2d')!.drawImage(image, 0, 0, edge, edge)
    return canvas.toDataURL('image/png')
  } catch {
    return drawing
  }
}

export function formatMinutesSeconds(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
