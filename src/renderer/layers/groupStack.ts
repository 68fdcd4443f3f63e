import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'

/** A group with strokes, shadows, fills or styles of its own: its children are composed before they are shown. */
export const hasGroupStack = (_group: Layer): boolean => false

/** Runs once the children are in place. */
export async function decorateGroupStack(_ctx: BuildContext, _container: Container, _group: Layer): Promise<void> {}
