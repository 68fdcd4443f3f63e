import type { CdpPipe } from './cdpPipe.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type { Display, Rect } from './shell.ts'

interface ScreenInfo {
  left: number
  top: number
  width: number
  height: number
  availLeft: number
  availTop: number
  availWidth: number
  availHeight: number
  devicePixelRatio: number
  isPrimary: boolean
  isInternal: boolean
  label: string
  id: string
}
interface DisplayUnit {
  id: string
  name: string
  isPrimary: boolean
  isInternal: boolean
  bounds: { left: number; top: number; width: number; height: number }
  workArea: { left: number; top: number; width: number; height: number }
}

const fromScreenInfo = (info: ScreenInfo): Display => ({
  id: info.id,
  label: info.label,
  bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
  workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
  scale: info.devicePixelRatio,
  primary: info.isPrimary,
  internal: info.isInternal,
})
const rectOf = ({ left, top, width, height }: DisplayUnit['bounds']): Rect => ({ x: left, y: top, width, height })

/** `pageSession` is any page; only a page knows the scale of each display. */
export async function readDisplays(
  cdp: CdpPipe,
  extension: PrivateExtension,
  pageSession: string | undefined,
): Promise<Display[]> {
  if (pageSession) {
    const answer = await cdp
      .send<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos', {}, pageSession)
      .catch(() => null)
    if (answer) return answer.screenInfos.map(fromScreenInfo)
  }
  const units = await extension.call<DisplayUnit[]>('chrome.system.display.getInfo()')
  return units.map((unit) => ({
    id: unit.id,
    label: unit.name,
    bounds: rectOf(unit.bounds),
    workArea: rectOf(unit.workArea),
    scale: 1,
    primary: unit.isPrimary,
    internal: unit.isInternal,
  }))
}
