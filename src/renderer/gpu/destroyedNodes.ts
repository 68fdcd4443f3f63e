import { Texture, type Container } from 'pixi.js'

/** A node that ended, or one whose texture ended under it: either makes every paint throw. */
function isDead(node: Container): boolean {
  if (node.destroyed) return true
  const { texture } = node as { texture?: unknown }
  return texture instanceof Texture && (texture.destroyed || !texture.source || texture.source.destroyed)
}

function detach(parent: Container, child: Container): void {
  try {
    parent.removeChild(child)
  } catch {
    const index = parent.children.indexOf(child)
    if (index >= 0) parent.children.splice(index, 1)
  }
}

/** Takes dead nodes out of a tree and answers their labels. */
export function pruneDestroyedNodes(root: Container): string[] {
  const labels: string[] = []
  const mask = root.mask
  if (mask && typeof mask === 'object' && 'children' in mask && isDead(mask as Container)) {
    root.mask = null
    labels.push(`mask of ${root.label ?? 'unnamed'}`)
  }
  for (const child of root.children.slice()) {
    if (isDead(child)) {
      detach(root, child)
      labels.push(child.label ?? 'unnamed')
    } else labels.push(...pruneDestroyedNodes(child))
  }
  return labels
}
