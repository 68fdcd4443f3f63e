import type { WarpType } from '../../../fills/warpManifests.ts'
import type { ParamReader } from '../paramReader.ts'
import type { UniformValues } from '../ShaderPicture.ts'
import { buildHeatmapShapeMap, buildRoundnessShapeMap } from './shapeMaps.ts'
import type { ShapeMapBuilder } from './shapeMapTexture.ts'

/** How a warp's settings reach its program, beyond each parameter under its own name. */
export interface WarpKind {
  /** The warp's type when absent. */
  shader?: string
  /** The uniforms of the palette's fixed colours. */
  colors: string[]
  firstOption?: number
  /** Not cut to the outline of what lies below it. */
  drawsOutside?: boolean
  /** The same at all times. */
  isStatic?: boolean
  derive?: ShapeMapBuilder
  apply?: (read: ParamReader) => UniformValues
}

function margins(read: ParamReader): UniformValues {
  const margin = read.num('margin')
  return { uMarginLeft: margin, uMarginRight: margin, uMarginTop: margin, uMarginBottom: margin }
}

export const warpKinds: Record<WarpType, WarpKind> = {
  tunnel: { colors: ['uC0', 'uC1'] },
  kaleidoscope: { colors: [] },
  glass: {
    shader: 'fluted-glass',
    colors: ['uColorShadow', 'uColorHighlight', 'uColorBack'],
    firstOption: 1,
    isStatic: true,
    apply: margins,
  },
  water: { colors: ['uColorHighlight', 'uColorBack'] },
  heatmap: { colors: ['uColorBack'], drawsOutside: true, derive: buildHeatmapShapeMap },
  'gem-smoke': { colors: ['uColorBack', 'uColorInner'], drawsOutside: true, derive: buildRoundnessShapeMap },
  'liquid-metal': {
    colors: ['uColorTint', 'uColorBack'],
    drawsOutside: true,
    derive: buildRoundnessShapeMap,
    apply: () => ({ uIsImageFlag: 1 }),
  },
}
