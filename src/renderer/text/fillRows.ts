import { Container } from 'pixi.js'
import { fillOpacity, isPaintFill, type Fill } from '../../fills/fill.ts'
import { stackStillTime } from '../../fills/motionFills.ts'
import type { Rect } from '../../geometry/transform.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import type { BuildContext } from '../engine/types.ts'
import { blendWith } from '../fills/clipRow.ts'
import { effectRow } from '../fills/effectRow.ts'
import { buildFillStack, type FillStackRow } from '../fills/fillStack.ts'
import { movesByItself } from '../fills/ownMotion.ts'

/**
 * One stack of fills: each effect row changes what lies below it in the list, and lies over `area`. Null when nothing
 * is painted.
 */
export async function stackFillRows(
  ctx: BuildContext,
  fills: readonly Fill[],
  area: Rect,
  paint: (fill: Fill, stillT: number | undefined) => Promise<Container | null>,
): Promise<Container | null> {
  const shown = fills.filter((fill) => fill.visible)
  const stillT = stackStillTime(shown)
  const nodes = await Promise.all(shown.map(async (fill) => (isPaintFill(fill) ? paint(fill, stillT) : null)))
  if (!nodes.some((node) => node !== null)) return null
  const { x, y, ...box } = area
  const job = { ctx, box, missingFit: 'cover', stillT } as const
  // Effect rows count from the area's corner, the paints from the layer's.
  const isShifted = !shown.every(isPaintFill)
  const rows: FillStackRow[] = []
  for (const [index, fill] of shown.entries()) {
    if (!isPaintFill(fill)) rows.push(await effectRow(job, fill, movesByItself(shown.slice(0, index), stillT)))
    const display = nodes[index]
    if (!display) continue
    display.alpha *= fillOpacity(fill)
    if (isShifted) display.position.set(display.x - x, display.y - y)
    blendWith(display, toRendererBlendMode(fill.blendMode))
    rows.push({ display })
  }
  const stack = buildFillStack(rows)
  if (!isShifted) return stack
  stack.position.set(x, y)
  return new Container({ children: [stack] })
}
