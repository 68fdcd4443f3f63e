import type { PairedScreen } from './records.ts'
import { at, request, serviceLimits, type ServiceAccess } from './request.ts'

export const SCREEN_SET_MAX_BYTES = 256 * 1024

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
export function normalizeOrvaneDevices(raw: unknown): PairedScreen[] {
  return (Array.isArray(raw) ? (raw as (Record<string, unknown> | null)[]) : []).flatMap((entry) => {
    const [deviceId, churchName] = [trimmed(entry?.['deviceId']), trimmed(entry?.['churchName'])]
    const screenName = trimmed(entry?.['screenName']) || 'Paired screen'
    return deviceId ? [{ deviceId, screenName, ...(churchName && { churchName }) }] : []
  })
}
export const listDevices = (access: ServiceAccess) => request<{ devices: unknown }>(access, 'GET', '/devices')

export const assignSessionToDevice = (
  access: ServiceAccess,
  deviceId: string,
  body: { sessionId: string; title?: string },
) => request(access, 'PUT', at`/devices/${deviceId}/session`, { body })
/** An empty list clears the screen. */
export const assignContentToDevice = (access: ServiceAccess, deviceId: string, presentationIds: string[]) =>
  request<{ notified?: boolean } | undefined>(access, 'PUT', at`/devices/${deviceId}/content`, {
    body: { presentationIds },
  })
/** With an id it replaces what was published under it. */
export const publishPresentation = (
  access: ServiceAccess,
  body: { manifest: object; name: string; kind: 'playlist'; id?: string },
) =>
  request<{ presentation: { id: string } }>(access, 'POST', '/presentations', {
    body,
    limitMs: serviceLimits.largeCallMs,
  })

const screenSetOf = (deviceId: string) => at`/devices/${deviceId}/screen-set`
export const setDeviceScreenSet = (access: ServiceAccess, deviceId: string, body: object) =>
  request(access, 'PUT', screenSetOf(deviceId), { body })
export const getDeviceScreenSet = (access: ServiceAccess, deviceId: string) =>
  request<object | undefined>(access, 'GET', screenSetOf(deviceId))
export const clearDeviceScreenSet = (access: ServiceAccess, deviceId: string) =>
  request(access, 'DELETE', screenSetOf(deviceId))
