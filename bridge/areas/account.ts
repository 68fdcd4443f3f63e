import { local, message, request, subscription } from '../members.ts'
import type { AvailableModule, ModuleInstance, ModuleSettings, NewModuleInstance } from '../moduleRecords.ts'

export type OauthProvider = 'pco' | 'google' | 'dropbox'
export type OauthAnswer =
  | {
      success: true
      tokens: { access_token: string; refresh_token?: string; expires_in: number }
      profile?: unknown
    }
  | { success: false; error: string }
export type OauthRefreshAnswer =
  | { success: true; access_token: string; expires_in: number; refresh_token?: string }
  | { success: false; error: string; networkError?: boolean }
export type PermissionStatus = 'granted' | 'denied' | 'not-determined' | 'restricted' | 'unknown'
export type ImageDecodeResult =
  | { ok: true; data: Uint8Array }
  | { ok: false; reason: 'unsupported-platform' | 'decode-failed' }
export type WebsiteCaptureResult =
  | { ok: true; url: string; width: number; height: number; data: Uint8Array }
  | { ok: false; reason: 'invalid-url' | 'timeout' | 'load-failed' | 'busy' }
export type CalendarFeedResult =
  | { ok: true; status: number; text: string }
  | { ok: false; status: number; text: ''; error: string }
export interface BrandLogo {
  data: Uint8Array
  mimeType: string
  filename: string
  sourceUrl: string
}
/** What a website tells of its brand, or the sentence that says why it can't be read. */
export interface BrandExtractionResult {
  ok: boolean
  error?: string
  sourceUrl: string
  /** Lower-case "#rrggbb". */
  colors: { primary: string | null; extras: string[] }
  fonts: { family: string; frequency: number; loadable: boolean }[]
  logo: BrandLogo | null
}

export const accountArea = {
  oauth: {
    start: request<(provider: OauthProvider) => OauthAnswer>('oauth:start'),
    refresh: request<(provider: OauthProvider, refreshToken: string) => OauthRefreshAnswer>('oauth:refresh'),
    clearCookies: request<(domains: string[]) => void>('oauth:clearCookies'),
  },
  recording: {
    getWindowSource: request<() => { id: string; name: string }>('recording:get-window-source'),
    notifyState: message<(state: string) => void>('recording:state'),
    transcribeWebm: request<
      (webmBytes: Uint8Array) => { ok: true; txt: string; srt: string } | { ok: false; reason: string }
    >('recording:transcribeWebm', 'webmBytes'),
    spoolBegin: request<() => string>('recording:spoolBegin'),
    spoolAppendText: request<(dir: string, file: string, text: string) => void>(
      'recording:spoolAppendText',
      'dir',
      'file',
      'text',
    ),
    spoolAppendBytes: request<(dir: string, file: string, bytes: Uint8Array) => void>(
      'recording:spoolAppendBytes',
      'dir',
      'file',
      'bytes',
    ),
    spoolFinalize: request<
      (args: { dir: string; metaJson: string; readme: string; filename: string; saveDir?: string }) => {
        zipPath: string
        bytes: number
        savedDir: string | null
        usedFallback: boolean
        digest: unknown
      }
    >('recording:spoolFinalize'),
    spoolDiscard: request<(args: { dir?: string; zipPath?: string }) => void>('recording:spoolDiscard'),
    uploadRecording:
      request<
        (args: {
          zipPath: string
          url: string
          sizeBytes: number
          contentType: string
          uploadId: string
        }) => Record<string, unknown>
      >('recording:uploadRecording'),
    onUploadProgress:
      subscription<(progress: { uploadId: string; [field: string]: unknown }) => void>('recording:upload-progress'),
    capturePage: request<() => string | null>('recording:capturePage'),
    getHostname: request<() => string>('recording:getHostname'),
    detectDropboxFolder: request<() => string | null>('recording:detectDropboxFolder'),
  },
  permissions: {
    platform: local<string>(),
    getStatus:
      request<
        () => { platform: string; microphone: PermissionStatus; camera: PermissionStatus; screen: PermissionStatus }
      >('permissions:getStatus'),
    requestMedia: request<(kind: string) => PermissionStatus>('permissions:requestMedia'),
    requestScreen: request<() => PermissionStatus>('permissions:requestScreen'),
    primeLocalNetwork: request<() => void>('permissions:primeLocalNetwork'),
    openSettings: request<(pane: string) => void>('permissions:openSettings'),
    relaunch: request<() => void>('permissions:relaunch'),
  },
  image: {
    decodeImage:
      request<(data: Uint8Array, filename: string, targetFormat: string) => ImageDecodeResult>('image:decodeImage'),
    captureWebsite:
      request<(url: string, size: { width: number; height: number }) => WebsiteCaptureResult>('image:captureWebsite'),
  },
  brand: { extractFromWebsite: request<(url: string) => BrandExtractionResult>('brand:extractFromWebsite') },
  getSystemFonts: request<() => string[]>('fonts:getSystemFonts'),
  listFontFiles: request<() => string[]>('fonts:listFiles'),
  getFontFileBinary: request<(filePath: string) => Uint8Array | null>('fonts:getFontFileBinary'),
  fetchGoogleFontBinary:
    request<(family: string, weight?: number, style?: string) => Uint8Array | null>('fonts:fetchGoogleFontBinary'),
  resolveGoogleFontUrl:
    request<(family: string, weight?: number, style?: string) => string | null>('fonts:resolveGoogleFontUrl'),
  calendar: { fetchIcs: request<(url: string) => CalendarFeedResult>('calendar:fetchIcs') },
  print: {
    current: request<() => { ok: true } | { ok: false; error: string }>('print:current'),
    toPDF: request<() => { ok: true; base64: string } | { ok: false; error: string }>('print:toPDF'),
  },
}

/** A module instance as the module host's registry describes it. */
export const moduleHostArea = {
  listInstances: request<() => ModuleInstance[]>('moduleHost:listInstances'),
  getAvailableModules: request<() => AvailableModule[]>('moduleHost:getAvailableModules'),
  addInstance: request<(config: NewModuleInstance) => ModuleInstance>('moduleHost:addInstance'),
  removeInstance: request<(instanceId: string) => void>('moduleHost:removeInstance'),
  updateConfig: request<(instanceId: string, newConfig: Partial<ModuleSettings>) => void>('moduleHost:updateConfig'),
  executeAction:
    request<(instanceId: string, actionId: string, options: Record<string, unknown>) => void>(
      'moduleHost:executeAction',
    ),
  onInstanceAdded: subscription<(entry: ModuleInstance) => void>('moduleHost:instanceAdded'),
  onInstanceRemoved: subscription<(instanceId: string) => void>('moduleHost:instanceRemoved'),
  onInstanceUpdated: subscription<(entry: ModuleInstance) => void>('moduleHost:instanceUpdated'),
}
