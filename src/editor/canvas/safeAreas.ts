import type { Rect } from '../../geometry/transform.ts'
import type { Size } from '../../layers/mask.ts'

type Edge = 'top' | 'bottom' | 'left' | 'right'
export interface SafeAreaPlatform {
  id: string
  label: string
  ratios: readonly string[]
  /** What the platform lays over the picture; the size is a percentage of the picture along that side. */
  zones: readonly { edge: Edge; sizePct: number; label: string }[]
}
const zone = (edge: Edge, sizePct: number, label: string) => ({ edge, sizePct, label })
const feedCrop = 'Profile-grid square crop (trimmed in grid)'
const deviceCrop = 'Device crop padding'
const edges: readonly Edge[] = ['top', 'bottom', 'left', 'right']

export const SAFE_AREA_PLATFORMS: readonly SafeAreaPlatform[] = [
  {
    id: 'instagram-stories',
    label: 'Instagram Stories',
    ratios: ['9:16'],
    zones: [
      zone('top', 13, 'Progress bar · profile · username · close'),
      zone('bottom', 13, 'Send message bar · like · sticker reply'),
    ],
  },
  {
    id: 'instagram-reels',
    label: 'Instagram Reels',
    ratios: ['9:16'],
    zones: [
      zone('top', 6, 'Status / progress area'),
      zone('right', 11, 'Action rail · like · comment · share · audio'),
      zone('bottom', 17, 'Username · caption · hashtags · audio'),
      zone('left', 6, 'Caption left padding'),
    ],
  },
  {
    id: 'tiktok',
    label: 'TikTok',
    ratios: ['9:16'],
    zones: [
      zone('top', 7, 'For You / Following tabs · search'),
      zone('right', 13, 'Action rail · avatar · like · comment · share · disc'),
      zone('bottom', 25, 'Caption · music ticker · bottom nav bar'),
      zone('left', 4, 'Caption left padding'),
    ],
  },
  {
    id: 'youtube-shorts',
    label: 'YouTube Shorts',
    ratios: ['9:16'],
    zones: [
      zone('top', 9, 'Search · menu · top navigation'),
      zone('right', 11, 'Action rail · like · comment · share · channel'),
      zone('bottom', 18, 'Channel · title · description · music'),
      zone('left', 5, 'Left margin'),
    ],
  },
  {
    id: 'instagram-feed-portrait',
    label: 'Instagram feed (portrait)',
    ratios: ['4:5'],
    zones: [
      zone('top', 10, feedCrop),
      zone('bottom', 10, feedCrop),
      zone('left', 5, deviceCrop),
      zone('right', 5, deviceCrop),
    ],
  },
  {
    id: 'square-post',
    label: 'Square post',
    ratios: ['1:1'],
    zones: edges.map((edge) => zone(edge, 4, 'Edge crop buffer')),
  },
]

const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : a || 1)
function reduced(a: number, b: number): string {
  const [width, height] = [Math.round(a), Math.round(b)]
  const by = divisor(width, height)
  return `${width / by}:${height / by}`
}
/** "16:9" for 1920 by 1080; empty for a canvas without a size. */
export const ratioOf = ({ width, height }: Size): string => (width && height ? reduced(width, height) : '')

function normalizeRatio(ratio: string): string {
  const match = /^(\d+(?:\.\d+)?):(\d+(?:\.\d+)?)$/.exec(ratio.replace(/\s+/g, ''))
  const [a, b] = [Number(match?.[1]), Number(match?.[2])]
  return a && b ? reduced(a, b) : ratio.trim()
}

export const platformsFor = (ratio: string): SafeAreaPlatform[] =>
  SAFE_AREA_PLATFORMS.filter(({ ratios }) => ratios.some((one) => normalizeRatio(one) === normalizeRatio(ratio)))

/** The chosen platform where it fits the canvas, else the first that does. */
export function shownPlatform(ratio: string, chosenId: string): SafeAreaPlatform | null {
  const fitting = platformsFor(ratio)
  return fitting.find(({ id }) => id === chosenId) ?? fitting[0] ?? null
}

export function zoneRect({ edge, sizePct }: { edge: Edge; sizePct: number }, { width, height }: Size): Rect {
  const [across, down] = [(sizePct / 100) * width, (sizePct / 100) * height]
  if (edge === 'top' || edge === 'bottom') return { x: 0, y: edge === 'top' ? 0 : height - down, width, height: down }
  return { x: edge === 'left' ? 0 : width - across, y: 0, width: across, height }
}
