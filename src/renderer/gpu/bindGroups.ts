import { BindGroup, GlMeshAdaptor, Texture, type Shader } from 'pixi.js'

/** The renderer keeps one for every set of textures that it has ever drawn in one go: texture and sampler in turn. */
const isCachedForTextures = ({ layout, resources }: BindGroup) =>
  !layout && resources[0]?._resourceType === 'textureSource' && resources[1]?._resourceType === 'textureSampler'

/** Such a group is of no use once one of its textures has ended, but would hold on to the others for good. */
function endCachedGroupsWithTheirTextures(): void {
  const groups = BindGroup.prototype as unknown as {
    onResourceChange(this: BindGroup, resource: { destroyed: boolean }): void
  }
  const onResourceChange = Reflect.get(groups, 'onResourceChange')
  groups.onResourceChange = function (resource) {
    if (resource.destroyed && this.resources && isCachedForTextures(this)) this.destroy()
    else onResourceChange.call(this, resource)
  }
}

/** All meshes share one shader, which would keep the texture of the last. */
function unbindMeshTextures(): void {
  const execute = Reflect.get(GlMeshAdaptor.prototype, 'execute')
  GlMeshAdaptor.prototype.execute = function (pipe, mesh) {
    execute.call(this, pipe, mesh)
    const { resources } = (this as unknown as { _shader: Shader })._shader
    Object.assign(resources, { uTexture: Texture.EMPTY.source, uSampler: Texture.EMPTY.source.style })
  }
}

/** The renderer goes on watching textures that it drew once, and warns when their owner ends them. */
export function letGoOfEndedTextures(): void {
  endCachedGroupsWithTheirTextures()
  unbindMeshTextures()
}
