import type { Layer } from '../../layers/layer.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { ProjectAssetResolver } from '../../services/projectFolder/assets/projectAssetResolver.ts'
import { pourLikeChain } from '../../services/projectFolder/library/roles/roleRecords.ts'
import { getRoles, loadRolesRegistry } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import { createRenderFunction } from '../exportRender.ts'
import { createRequestScope, emptyTexts, listRenderFields, reportFields, type FieldReport } from './renderFields.ts'
import { findProjectOf, readHeskFileForRender, validateRenderFile } from './renderFile.ts'
import { pickSlideForRole, sceneOfSlide, type RoleResolution } from './slideForRole.ts'

export interface RenderRequest {
  file: string
  role?: string
  fields: Record<string, string>
  output: { width: number; height: number; format: 'png' | 'webp' | 'jpeg'; quality: number }
}
export interface RenderValue {
  bytes: Uint8Array
  contentType: string
  width: number
  height: number
  resolved: { role: RoleResolution; fields: FieldReport[] }
  warnings: string[]
}

const looseFile = 'This .hesk is not inside a project folder, so content-addressed images could not be resolved.'
/** What else shows the words of a role, as themes have it. */
const designRoleFallbackChain = (role: string) => [...pourLikeChain(role, getRoles()).slice(1), 'generic']

/** Addresses for the media of one project, which are freed after the picture. */
async function withMedia<T>(
  project: string | null,
  layers: Layer[],
  draw: (layers: Layer[], urlForHash?: (hash: string) => Promise<string | null>) => Promise<T>,
): Promise<T> {
  const assets = getAssetServiceForProjectPath(project)
  if (!assets) return draw(layers)
  const resolver = new ProjectAssetResolver(assets)
  try {
    return await draw(await resolver.resolveLayerAssets(layers), (hash) => assets.getAssetUrl(hash))
  } finally {
    resolver.releaseAll()
  }
}

export async function listFieldsOf(file: string) {
  return listRenderFields(await readHeskFileForRender(await validateRenderFile(file)))
}

export async function renderForRequest({ file, role, fields, output }: RenderRequest): Promise<RenderValue> {
  const path = await validateRenderFile(file)
  const content = await readHeskFileForRender(path)
  if (role) await loadRolesRegistry().catch(() => null)
  const picked = pickSlideForRole(content.slides ?? [], role ?? null, designRoleFallbackChain)
  if (!picked) throw new Error('That file has no slides to render.')
  const { slide, resolution } = picked
  const scene = sceneOfSlide(slide, content.defaultSize ?? { width: 1920, height: 1080 })
  const project = await findProjectOf(path)
  const scope = createRequestScope(fields, scene.slideVariables)
  const { width, height, format, quality } = output
  const options = {
    targetWidth: width,
    targetHeight: height,
    format,
    quality,
    backgroundEnabled: scene.backgroundEnabled,
    ...(scene.backgroundColor && { backgroundColor: scene.backgroundColor }),
    ...(scene.backgroundUrl && { backgroundUrl: scene.backgroundUrl }),
    resolveScope: scope,
    languageCode: slide.primaryLanguage ?? 'en',
  }
  const image = await withMedia(project, emptyTexts(scene.layers, scope), (layers, urlForHash) =>
    createRenderFunction(urlForHash)(layers, scene.canvasSize, options),
  )
  return {
    bytes: new Uint8Array(await image.arrayBuffer()),
    contentType: `image/${format}`,
    width,
    height,
    resolved: { role: resolution, fields: reportFields(listRenderFields(content), fields, resolution.used) },
    warnings: [...(resolution.message ? [resolution.message] : []), ...(project ? [] : [looseFile])],
  }
}
