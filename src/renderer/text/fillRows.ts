import type { Container } from 'pixi.js'
import { fillOpacity, isPaintFill, type Fill } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import type { BuildContext } from '../engine/types.ts'
import { blendWith } from '../fills/clipRow.ts'
import { effectRow } from '../fills/effectRow.ts'
import { buildFillStack } from '../fills/fillStack.ts'

/** One stack of fills: each effect row changes what lies below it in the list. Null when nothing is painted. */
export async function stackFillRows(
  ctx: BuildContext,
  fills: readonly Fill[],
  box: Size,
  paint: (fill: Fill) => Promise<Container | null>,
): Promise<Container | null> {
  const shown = fills.filter((fill) => fill.visible)
  const nodes = await Promise.all(shown.map(async (fill) => (isPaintFill(fill) ? paint(fill) : null)))
  if (!nodes.some((node) => node !== null)) return null
  const job = { ctx, box, missingFit: 'cover' } as const
  return buildFillStack(
    shown.flatMap((fill, index) => {
      const display = nodes[index]
      if (!isPaintFill(fill)) return [effectRow(job, fill)]
      if (!display) return []
      display.alpha *= fillOpacity(fill)
      blendWith(display, toRendererBlendMode(fill.blendMode))
      return [{ display }]
    }),
  )
}
