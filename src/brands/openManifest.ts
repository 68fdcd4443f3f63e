import { useState } from 'react'
import { useStore } from 'zustand'
import { folderState } from '../hooks/projectFolder/folderState.ts'
import type { BrandManifest } from '../services/brands/brandRecords.ts'

export const useOpenManifest = (): BrandManifest | null => useStore(folderState, ({ project }) => project)

export async function updateOpenManifest(fields: Partial<BrandManifest>): Promise<void> {
  const service = folderState.getState().projectService
  if (!service) throw new Error('Project not found')
  const project = await service.updateProject(fields)
  if (folderState.getState().projectService === service) folderState.setState({ project })
}

/** Writes at once, and keeps why the last write failed. */
export function useManifestWrite(): [write: (fields: Partial<BrandManifest>) => void, failure: string | null] {
  const [failure, setFailure] = useState<string | null>(null)
  const write = (fields: Partial<BrandManifest>) => {
    setFailure(null)
    updateOpenManifest(fields).catch((error: unknown) => setFailure((error as Error).message))
  }
  return [write, failure]
}
