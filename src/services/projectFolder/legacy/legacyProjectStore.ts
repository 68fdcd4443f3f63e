import { openDB, type DBSchema, type IDBPDatabase } from 'idb'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { generateUuid } from '../../../model/ids.ts'

export interface LegacyDocument {
  id: string
  name: string
  content: unknown
  highlights: unknown[]
  createdAt: number
  updatedAt: number
  type?: string
}
export interface LegacyDesign {
  id: string
  name: string
  dimensions: Size
  layers: Layer[]
  background: { type: string; color: string }
  createdAt: number
  updatedAt: number
}
/** A whole project as one record of the browser's database: how projects were kept before they were folders. */
export interface LegacyProjectRecord {
  id: string
  name: string
  createdAt: number
  updatedAt: number
  version: 1
  documents: LegacyDocument[]
  designs: LegacyDesign[]
  slideLinks: unknown[]
  assets: unknown[]
  settings: { defaultDesignSize: Size; autoSave: { enabled: boolean; intervalMs: number } }
}
interface OwnedRecord {
  id: string
  projectId: string
  [field: string]: unknown
}
interface LegacyDatabase extends DBSchema {
  projects: { key: string; value: LegacyProjectRecord; indexes: { updatedAt: number; name: string } }
  assets: { key: string; value: OwnedRecord; indexes: { projectId: string } }
  variants: {
    key: string
    value: OwnedRecord & { slideId: string; checksum: string }
    indexes: { slideId: string; projectId: string; checksum: string }
  }
}

const indexes = {
  projects: ['updatedAt', 'name'],
  assets: ['projectId'],
  variants: ['slideId', 'projectId', 'checksum'],
} as const
let connection: Promise<IDBPDatabase<LegacyDatabase>> | null = null

export function openLegacyProjectDatabase(): Promise<IDBPDatabase<LegacyDatabase>> {
  connection ??= openDB<LegacyDatabase>('hesk-editor-projects', 1, {
    upgrade(database) {
      for (const [name, paths] of Object.entries(indexes)) {
        const storeName = name as 'projects'
        if (database.objectStoreNames.contains(storeName)) continue
        const store = database.createObjectStore(storeName, { keyPath: 'id' })
        for (const path of paths) store.createIndex(path as 'name', path)
      }
    },
  }).catch((error: unknown) => {
    // The next call tries again.
    connection = null
    console.error('Failed to open IndexedDB:', error)
    throw error
  })
  return connection
}

export const readLegacyProject = async (id: string): Promise<LegacyProjectRecord | undefined> =>
  (await openLegacyProjectDatabase()).get('projects', id)
export async function writeLegacyProject(record: LegacyProjectRecord): Promise<void> {
  await (await openLegacyProjectDatabase()).put('projects', record)
}

/** The project and all that belongs to it, or nothing. */
export async function deleteLegacyProject(id: string): Promise<void> {
  try {
    const transaction = (await openLegacyProjectDatabase()).transaction(['projects', 'assets', 'variants'], 'readwrite')
    const owned = (['assets', 'variants'] as const).map(async (name) => {
      const store = transaction.objectStore(name)
      const keys = await store.index('projectId').getAllKeys(id)
      await Promise.all(keys.map((key) => store.delete(key)))
    })
    await Promise.all([transaction.objectStore('projects').delete(id), ...owned, transaction.done])
  } catch (error) {
    console.error('Failed to delete project:', error)
    throw error
  }
}

export const createLegacyDocument = (name: string): LegacyDocument => {
  const now = Date.now()
  const content = { type: 'doc', content: [{ type: 'paragraph' }] }
  return { id: generateUuid(), name, content, highlights: [], createdAt: now, updatedAt: now }
}
export const createLegacyDesign = (name: string, dimensions: Size): LegacyDesign => {
  const now = Date.now()
  const background = { type: 'color', color: '#ffffff' }
  return { id: generateUuid(), name, dimensions, layers: [], background, createdAt: now, updatedAt: now }
}
export const legacyAutoSaveMs = 1500
export const createLegacyProject = (name: string): LegacyProjectRecord => {
  const now = Date.now()
  return {
    id: generateUuid(),
    name,
    createdAt: now,
    updatedAt: now,
    version: 1,
    documents: [],
    designs: [],
    slideLinks: [],
    assets: [],
    settings: {
      defaultDesignSize: { width: 1920, height: 1080 },
      autoSave: { enabled: true, intervalMs: legacyAutoSaveMs },
    },
  }
}
