import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { computeLayerHash } from '../engine/renderHash.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildContext, BuiltLayer } from '../engine/types.ts'
import { decorateGroupStack, placeGroupChildren } from '../layers/groupStack.ts'
import { blendBehindMask } from '../masks/softMaskBlending.ts'
import { evictAdjustments, wrapInAdjustment } from './adjustments.ts'

/** Puts children into the nearest group that is drawn, and answers what lies on the slide itself, bottom first. */
export function composeTree(
  ctx: BuildContext,
  drawn: readonly Layer[],
  built: ReadonlyMap<string, BuiltLayer>,
  adjustments: SubScene['adjustments'],
): Container[] {
  const contents = new Map<string | null, Container[]>([[null, []]])
  for (const layer of drawn) if (layer.type === 'group' && built.has(layer.id)) contents.set(layer.id, [])
  const hostOf = (layer: Layer): string | null => {
    const seen = new Set([layer.id])
    for (let one = ctx.tree.parentOf(layer); one && !seen.has(one.id); one = ctx.tree.parentOf(one)) {
      if (contents.has(one.id)) return one.id
      seen.add(one.id)
    }
    return null
  }
  for (const layer of drawn) {
    const host = hostOf(layer)
    const node = built.get(layer.id)?.node
    if (layer.type === 'adjustment') contents.set(host, wrapInAdjustment(ctx, layer, contents.get(host)!, adjustments))
    else if (node) contents.get(host)!.push(node)
  }
  for (const [id, nodes] of contents) {
    const group = id === null ? undefined : built.get(id)
    const layer = ctx.tree.byId.get(id!)!
    if (!group || isDecorated(ctx, layer, built)) continue
    delete group.decoratedFor
    placeGroupChildren(ctx, group.node, blendBehindMask(ctx, layer, group.node, nodes))
  }
  evictAdjustments(adjustments, new Set(drawn.map((layer) => layer.id)))
  return contents.get(null)!
}

/** Groups with a look of their own compose their children, where those or the group have changed. */
export async function decorateGroups(
  ctx: BuildContext,
  groups: readonly Layer[],
  built: ReadonlyMap<string, BuiltLayer>,
): Promise<void> {
  // Inner groups first: the outer ones show them.
  for (const group of groups.toReversed()) {
    const target = built.get(group.id)
    if (!target || isDecorated(ctx, group, built)) continue
    // Its own claims: a picture that comes late then has the group built anew.
    await decorateGroupStack({ ...ctx, claims: target.claims }, target.node, group)
    target.decoratedFor = contentKey(ctx, group, built)
  }
}

/** What was composed stays on stage until something in it changes. */
function isDecorated(ctx: BuildContext, group: Layer, built: ReadonlyMap<string, BuiltLayer>): boolean {
  const composed = built.get(group.id)?.decoratedFor
  return composed !== undefined && composed === contentKey(ctx, group, built)
}

function contentKey(
  ctx: BuildContext,
  group: Layer,
  built: ReadonlyMap<string, BuiltLayer>,
  seen = new Set<string>(),
): string {
  if (seen.has(group.id)) return ''
  seen.add(group.id)
  const own = `${computeLayerHash(ctx.engine, group)}/${built.get(group.id)?.node.uid ?? ''}`
  return [own, ...ctx.tree.childrenOf(group.id).map((child) => contentKey(ctx, child, built, seen))].join('|')
}
