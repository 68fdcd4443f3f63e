import { Container } from 'pixi.js'

/** Moves what a node shows, with its mask, one level down, so that filters on the node see the masked outline. */
export function hoistMaskedContent(node: Container): Container {
  const mask = node.mask
  const inner = new Container({ label: 'masked-content' })
  node.mask = null
  const filters = node.filters
  for (const child of node.children.slice()) inner.addChild(child)
  if (filters?.length) {
    inner.filters = [...filters]
    node.filters = []
  }
  node.addChild(inner)
  inner.mask = mask ?? null
  return inner
}
