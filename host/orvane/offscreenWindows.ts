import type { Host } from '../host.ts'
import { createMosaicPools } from './mosaicWindows.ts'
import { osrAcquire, type OsrDeps, type OsrOutputIdentity, type RenderWindowAcquirer } from './osrAcquire.ts'
import type { SurfaceReader } from './windowCapture.ts'

/** The page's canvas is read and not its window, which may as well be small. */
const hiddenSize = { width: 320, height: 180 }

/** The windows in which outputs are painted that no display shows. */
export function createOffscreenWindows(
  { shell, pageAddress }: Pick<Host, 'shell' | 'pageAddress'>,
  resolveSurfaceReader: () => SurfaceReader | null,
) {
  const createOsrWindow = () =>
    shell.open({ url: 'about:blank', title: 'Orvane Output (off-screen)', offscreen: true, bounds: hiddenSize })
  const depsFor = (route: string): OsrDeps => ({
    createWindow: createOsrWindow,
    loadWindow: (win, params) => win.load(pageAddress(`${route}?${new URLSearchParams(params)}`)),
    resolveSurfaceReader,
  })
  const usesMosaics = process.env.ORVANE_DISABLE_MOSAIC !== '1'
  const mosaicAcquire = createMosaicPools(depsFor('orvane-mosaic'))
  const sharedTextureCapture = (requested = false): boolean =>
    shell.hasSharedSurfaces && (requested || process.env.ORVANE_SHARED_TEXTURE === '1')

  return {
    sharedTextureCapture,
    osrOutputAcquire(this: void, asked: OsrOutputIdentity): RenderWindowAcquirer {
      const identity = {
        ...asked,
        sharedTexture: asked.sharedTexture !== false && sharedTextureCapture(asked.sharedTexture),
      }
      return usesMosaics ? mosaicAcquire(identity) : osrAcquire(identity, depsFor('orvane-popout'))
    },
  }
}
export type OffscreenWindows = ReturnType<typeof createOffscreenWindows>
