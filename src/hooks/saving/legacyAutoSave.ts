import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import {
  legacyAutoSaveMs,
  writeLegacyProject,
  type LegacyProjectRecord,
} from '../../services/projectFolder/legacy/legacyProjectStore.ts'
import type { EditorGet, EditorState } from '../editorStore/state.ts'
import { documentsOf } from './fileContent.ts'
import { legacyTarget, recordAutoSaveError, saveState } from './saveState.ts'

export interface LegacyManifestDesign {
  id: string
  name: string
  dimensions: Size
  layers: Layer[]
  background: { has_flattened_background: boolean; color: string; enabled: boolean }
}
export interface LegacyDesignManifest {
  formatVersion: '2.0'
  schema: 'multi_artboard'
  document?: { name?: string }
  designs: LegacyManifestDesign[]
}
export interface LegacyFields {
  manifest: LegacyDesignManifest | null
  activeDesignId: string | null
  slideLinks: unknown[]
}

export function buildLegacyRecord(state: EditorState & LegacyFields): LegacyProjectRecord {
  const now = Date.now()
  const times = { createdAt: now, updatedAt: now }
  return {
    id: state.currentProjectId ?? '',
    name: state.currentProjectName ?? '',
    createdAt: state.lastSavedAt ?? now,
    updatedAt: now,
    version: 1,
    documents: documentsOf(state).map(({ id, name, content, createdAt, updatedAt, type }) => ({
      id,
      name,
      content,
      highlights: [],
      createdAt,
      updatedAt,
      type,
    })),
    designs: (state.manifest?.designs ?? []).map(({ id, name, dimensions, layers, background }) => ({
      id,
      name,
      dimensions,
      ...times,
      layers: id === state.activeDesignId ? state.layers : layers,
      background: { type: 'color', color: background?.color || '#ffffff' },
    })),
    slideLinks: state.slideLinks ?? [],
    assets: [],
    settings: {
      defaultDesignSize: { width: 1920, height: 1080 },
      autoSave: { enabled: state.autoSaveEnabled, intervalMs: legacyAutoSaveMs },
    },
  }
}

let timer: ReturnType<typeof setTimeout> | undefined
let due: LegacyProjectRecord | null = null
/** One after the other: an older record must not arrive last. */
let writing: Promise<void> = Promise.resolve()

async function writeDue(): Promise<void> {
  clearTimeout(timer)
  const record = due
  due = null
  if (!record) return writing
  const write = () => writeLegacyProject(record).then(() => true)
  writing = writing.then(async () => {
    try {
      await saveState.save(legacyTarget, write, '')
    } catch (error) {
      recordAutoSaveError(legacyTarget, error, 'Auto-save failed (legacy project storage)')
    }
  })
  return writing
}

/** The delayed writer of projects that are one record of the browser's database. */
export const legacyAutoSave = {
  schedule(get: EditorGet): void {
    const state = get() as EditorState & LegacyFields
    if (!state.manifest || !state.autoSaveEnabled) return
    saveState.markDirty(legacyTarget)
    due = buildLegacyRecord(state)
    clearTimeout(timer)
    timer = setTimeout(() => void writeDue(), legacyAutoSaveMs)
  },
  flush: (): Promise<void> => writeDue(),
  /** What waits is dropped. */
  cancel(): void {
    clearTimeout(timer)
    due = null
  },
}
