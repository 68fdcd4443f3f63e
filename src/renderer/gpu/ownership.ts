import type { Container, Filter, Texture } from 'pixi.js'

/** Textures and filters made for one node end with it, whoever destroys the node. */
export function own(node: Container, ...resources: (Texture | Filter | Container | null | undefined)[]): void {
  node.once('destroyed', () => {
    for (const resource of resources) {
      if (!resource || ('destroyed' in resource && resource.destroyed)) continue
      if ('source' in resource) resource.destroy(true)
      else if ('children' in resource) destroyNode(resource)
      else resource.destroy()
    }
  })
}

/** Without `context`, the geometry of drawn shapes would stay on the GPU. Textures belong to whoever owns them. */
export function destroyNode(node: Container): void {
  if (!node.destroyed) node.destroy({ children: true, context: true })
}
