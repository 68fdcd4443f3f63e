import { accountArea, moduleHostArea } from './areas/account.ts'
import { appArea, appInternal } from './areas/app.ts'
import { filesArea, transferArea } from './areas/files.ts'
import { liveInputsArea, liveInputsInternal } from './areas/liveInputs.ts'
import { mediaArea, showControlArea } from './areas/media.ts'
import { outputsArea } from './areas/outputs.ts'
import { projectArea } from './areas/project.ts'
import type { BridgeObject } from './members.ts'

/** Every member of the page's `desktopAPI`. */
export const desktopApi = {
  ...appArea,
  ...projectArea,
  ...filesArea,
  ...transferArea,
  ...outputsArea,
  ...liveInputsArea,
  ...mediaArea,
  ...showControlArea,
  ...accountArea,
}
/** Every member of the page's `moduleHost`. */
export const moduleHostApi = moduleHostArea

/** Channels that the bridge uses itself and pages never see. */
export const internalApi = { ...appInternal, ...liveInputsInternal }

export type DesktopApi = BridgeObject<typeof desktopApi>
export type ModuleHostApi = BridgeObject<typeof moduleHostApi>

declare global {
  /** Missing in a page that runs outside the program: test with `hasHost()`. */
  var desktopAPI: DesktopApi | undefined
  var moduleHost: ModuleHostApi | undefined
}
