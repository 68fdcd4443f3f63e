import type { Rect } from '../../geometry/transform.ts'

export interface ContentRegion {
  id: string
  /** In shares of the canvas. */
  normalizedBounds: Rect
  acceptedRoles: string[]
  /** The higher takes its layers first. */
  priority: number
  contentFit: 'contain' | 'cover'
  /** In shares of the region: above and below, and at the sides. */
  padding: [vertical: number, horizontal: number]
}
/** A canvas divided into regions, each of which takes the layers of some roles. */
export interface ReflowTemplate {
  id: string
  name: string
  description: string
  /** Of the ground behind words. */
  frameColor?: string
  frameOpacity?: number
  contentRegions: ContentRegion[]
}

type Bounds = [x: number, y: number, width: number, height: number]
const main = (id: string, [x, y, width, height]: Bounds, roles: string[], contentFit: 'contain' | 'cover' = 'cover') =>
  ({
    id,
    normalizedBounds: { x, y, width, height },
    acceptedRoles: ['background', 'hero-image', ...roles],
    priority: 1,
    contentFit,
    padding: [0, 0],
  }) satisfies ContentRegion
const inset = (id: string, bounds: Bounds, acceptedRoles: string[], padding: ContentRegion['padding']) => ({
  ...main(id, bounds, [], 'contain'),
  acceptedRoles,
  priority: 2,
  padding,
})
const words = ['heading', 'subtitle', 'text']
const news = ['information', 'trivia-question']
const panel = (x: number) => inset('info-panel', [x, 0, 0.33, 1], [...words, ...news, 'logo'], [0.05, 0.03])

export const reflowTemplates: readonly ReflowTemplate[] = [
  {
    id: 'lower-third-standard',
    name: 'Lower Third Standard',
    description: 'Content fills top 2/3, text information bar at bottom third',
    frameColor: 'rgba(0, 0, 0, 0.85)',
    frameOpacity: 0.85,
    contentRegions: [
      main('main-content', [0, 0, 1, 0.67], [...words, 'logo'], 'contain'),
      inset('lower-bar', [0.05, 0.72, 0.9, 0.23], [...words, ...news], [0.02, 0.02]),
    ],
  },
  {
    id: 'lower-third-minimal',
    name: 'Lower Third Minimal',
    description: 'Content fills most of canvas, small text bar at bottom',
    frameColor: 'rgba(0, 0, 0, 0.75)',
    frameOpacity: 0.75,
    contentRegions: [
      main('main-content', [0, 0, 1, 0.85], [...words, 'logo']),
      inset('lower-bar', [0.03, 0.88, 0.5, 0.09], ['heading', 'text', ...news], [0.01, 0.02]),
    ],
  },
  {
    id: 'side-third-left',
    name: 'Side Third Left',
    description: 'Info panel on left third, main content on right two-thirds',
    frameColor: 'rgba(0, 0, 0, 0.9)',
    frameOpacity: 0.9,
    contentRegions: [panel(0), main('main-content', [0.33, 0, 0.67, 1], [])],
  },
  {
    id: 'side-third-right',
    name: 'Side Third Right',
    description: 'Main content on left two-thirds, info panel on right third',
    frameColor: 'rgba(0, 0, 0, 0.9)',
    frameOpacity: 0.9,
    contentRegions: [main('main-content', [0, 0, 0.67, 1], []), panel(0.67)],
  },
  {
    id: 'picture-in-picture',
    name: 'Picture in Picture',
    description: 'Main content with small inset window in corner',
    contentRegions: [
      main('main-content', [0, 0, 1, 1], words),
      inset('pip-window', [0.7, 0.65, 0.27, 0.3], ['hero-image', 'logo'], [0.01, 0.01]),
    ],
  },
  {
    id: 'split-horizontal',
    name: 'Split Horizontal',
    description: 'Canvas split into top and bottom halves',
    contentRegions: [
      main('top-half', [0, 0, 1, 0.48], ['heading']),
      inset('bottom-half', [0, 0.52, 1, 0.48], ['text', 'subtitle', 'information', 'points'], [0.02, 0.05]),
    ],
  },
]
