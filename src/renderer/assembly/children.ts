import type { Container } from 'pixi.js'

/**
 * Gives a container exactly these children and answers those that are shown nowhere now. An unchanged order touches
 * nothing, so nothing is drawn anew for it.
 */
export function setChildren(parent: Container, wanted: readonly Container[]): Container[] {
  const mask = parent.mask as Container | null | undefined
  const kept = mask?.parent === parent ? [mask, ...wanted] : wanted
  const before = [...parent.children]
  if (before.length === kept.length && kept.every((child, index) => before[index] === child)) return []
  parent.removeChildren()
  for (const child of kept) parent.addChild(child)
  return before.filter((child) => !child.parent && !child.destroyed)
}
