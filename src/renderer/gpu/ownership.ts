import type { Container, Filter, Texture } from 'pixi.js'

type Resource = Texture | Filter | Container

function end(resource: Resource): void {
  if ('destroyed' in resource && resource.destroyed) return
  if ('source' in resource) resource.destroy(true)
  else if ('children' in resource) destroyNode(resource)
  else resource.destroy()
}

/** Textures and filters made for one node end with it, whoever destroys the node. */
export function own(node: Container, ...resources: (Resource | null | undefined)[]): void {
  // Later than the node's children: they still draw with them.
  node.once('destroyed', () => queueMicrotask(() => resources.forEach((resource) => resource && end(resource))))
}

/** Without `context`, the geometry of drawn shapes would stay on the GPU. Textures belong to whoever owns them. */
export function destroyNode(node: Container): void {
  if (!node.destroyed) node.destroy({ children: true, context: true })
}
