import type { BuildContext } from './engine/types.ts'
import { rendererPorts } from './ports.ts'

type Resolving = Pick<BuildContext, 'resolver' | 'resolveScope'>

/** The colour behind a reference; the one beside it when nothing resolves. */
export function resolveColor(ctx: Resolving, reference: unknown, literal: string): string {
  const value = reference ? rendererPorts.values.resolve(reference, ctx.resolver, ctx.resolveScope) : null
  return typeof value === 'string' && value ? value : literal
}
