import { generateUuid } from '../../model/ids.ts'
import { copyTextToClipboard } from './copyText.ts'
import { readLocal, removeLocal, writeLocal } from './localValues.ts'

export interface CrashEditorState {
  selectedLayerIds: string[]
  activeLayerType?: string
  currentTool?: string
  layerCount: number
  editorMode?: string
  activeDesignId?: string | null
}
export interface ErrorLogEntry {
  id: string
  timestamp: string
  error: string
  stack?: string
  componentStack?: string
  userAction?: string
  editorState?: CrashEditorState
  url: string
  userAgent: string
}
type Reporter = (error: Error, context: Record<string, unknown>) => void

const storageKey = 'hesk-editor-error-log'
const maxEntries = 50
const hourMs = 3_600_000

let report: Reporter = () => {}
/** The crash reporter of the window, where there is one. */
export function setCrashReporter(reporter: Reporter): void {
  report = reporter
}

interface EditorPicture {
  selectedLayerIds?: string[]
  layers?: { id: string; type: string }[]
  activeTool?: string
  editorMode?: string
  activeDesignId?: string | null
}

function readLogs(): ErrorLogEntry[] {
  const stored = readLocal<ErrorLogEntry[]>(storageKey)
  return Array.isArray(stored) ? stored : []
}

/** Keeps what went wrong, with the editor's state at that moment, over restarts. */
export class ErrorLogger {
  private logs = readLogs()
  private initialized = false

  init(): void {
    if (this.initialized) return
    this.initialized = true
    addEventListener('error', (event) => {
      // The browser reports this one for layouts that settle a frame later; nothing is wrong.
      if (event.message?.includes('ResizeObserver loop')) return
      const error = event.error instanceof Error ? event.error : new Error(event.message)
      this.log(error, undefined, `Global error at ${event.filename}:${event.lineno}:${event.colno}`)
    })
    addEventListener('unhandledrejection', ({ reason }) => {
      this.log(reason instanceof Error ? reason : new Error(String(reason)), undefined, 'Unhandled promise rejection')
    })
  }

  log(error: Error, componentStack?: string, userAction?: string, extra: Record<string, unknown> = {}): void {
    const editorState = this.captureEditorState()
    const entry: ErrorLogEntry = {
      id: generateUuid(),
      timestamp: new Date().toISOString(),
      error: error.message,
      stack: error.stack,
      ...(componentStack && { componentStack }),
      userAction,
      editorState,
      url: globalThis.location?.href ?? '',
      userAgent: globalThis.navigator?.userAgent ?? '',
    }
    this.logs = [entry, ...this.logs].slice(0, maxEntries)
    if (!writeLocal(storageKey, this.logs)) console.warn('[ErrorLogger] Failed to persist logs')
    report(error, { componentStack, userAction, editorState, logId: entry.id, ...extra })
    console.error('[ErrorLogger] Crash logged:', { id: entry.id, error: entry.error, editorState, userAction })
  }

  captureEditorState(): CrashEditorState | undefined {
    try {
      return this.readEditorState()
    } catch (error) {
      // The state itself may be what broke.
      console.warn('[ErrorLogger] Failed to capture editor state:', error)
      return undefined
    }
  }
  private readEditorState(): CrashEditorState | undefined {
    const store = (globalThis as { __editorStore?: { getState(): unknown } }).__editorStore
    const state = store?.getState() as EditorPicture | undefined
    if (!state) return undefined
    const selectedLayerIds = [...(state.selectedLayerIds ?? [])]
    return {
      selectedLayerIds,
      activeLayerType: state.layers?.find((layer) => selectedLayerIds.includes(layer.id))?.type,
      currentTool: state.activeTool,
      layerCount: state.layers?.length ?? 0,
      editorMode: state.editorMode,
      activeDesignId: state.activeDesignId,
    }
  }

  getLogs = (): ErrorLogEntry[] => [...this.logs]
  getLatestLog = (): ErrorLogEntry | undefined => this.logs[0]
  getLogCount = (): number => this.logs.length
  exportLogs = (): string => JSON.stringify(this.logs, null, 2)
  copyLogsToClipboard = (): Promise<boolean> => copyTextToClipboard(this.exportLogs())
  clearLogs(): void {
    this.logs = []
    removeLocal(storageKey)
  }
  hasRecentCrashes(): boolean {
    const latest = this.logs[0]
    return latest !== undefined && Date.parse(latest.timestamp) > Date.now() - hourMs
  }
}

export const errorLogger = new ErrorLogger()
