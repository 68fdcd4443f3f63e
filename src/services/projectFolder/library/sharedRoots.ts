import type { SharedProjectsState } from '../../../../bridge/areas/files.ts'
import { findManifestFilename } from '../projectListing.ts'

/** A registered project folder outside the workspace. */
export interface SharedRoot {
  id: string
  path: string
  label: string
  readOnly: boolean
  /** Unknown until this run has tried the folder. */
  available?: boolean
  parentFolder?: string
}

const rootsOf = ({ projects, availability }: SharedProjectsState): SharedRoot[] =>
  projects
    .filter(({ disabledReason }) => !disabledReason)
    .map(({ id, path, label, readOnly, parentFolder }) => ({
      id,
      path,
      label,
      readOnly: readOnly === true,
      ...(Object.hasOwn(availability, id) && { available: availability[id]! }),
      ...(parentFolder && { parentFolder }),
    }))

/** This computer's list of shared projects as the page sees it; null without the host. */
export function getSharedRegistry() {
  const host = globalThis.desktopAPI
  if (!host?.sharedProjects) return null
  const { sharedProjects, fs } = host
  return {
    list: async () => rootsOf(await sharedProjects.list()),
    /** Tries every folder first, so that each root's `available` is known. */
    probe: async () => rootsOf(await sharedProjects.refresh()),
    onChange: (listener: (roots: SharedRoot[]) => void) =>
      sharedProjects.onAvailability((state) => listener(rootsOf(state))),
    register: async (path: string, parentFolder: string) => (await sharedProjects.register(path, parentFolder)).ok,
    async isProjectFolder(path: string) {
      const entries = await fs.readdir(path).catch(() => [])
      return findManifestFilename(entries.map(({ name }) => name)) !== undefined
    },
  }
}
