import { startTransition, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { getLibraryService } from './LibraryService.ts'
import { getProjectListing } from './projectListing.ts'
import { listSharedProjectSummaries } from './sharedProjectSummaries.ts'

/** Changes with the library's index; lists that are read from it are read again then. */
export function useLibraryRevision(): number {
  const library = getLibraryService()
  const [revision, setRevision] = useState(library.getRevision)
  useEffect(() => {
    const read = () => startTransition(() => setRevision(library.getRevision()))
    const unsubscribe = library.subscribe(read)
    read()
    return unsubscribe
  }, [library])
  return revision
}

/** The workspace's projects, the shared ones behind them, and the downloaded packs. */
export function useLibraryProjects() {
  const listing = getProjectListing()
  const state = useSyncExternalStore(listing.subscribe, listing.getState)
  const revision = useLibraryRevision()
  // oxlint-disable-next-line react-hooks/exhaustive-deps -- the shared rows come from the index of that revision
  const shared = useMemo(() => listSharedProjectSummaries(), [revision])
  const projects = useMemo(() => (shared.length ? [...state.projects, ...shared] : state.projects), [state, shared])
  const { refresh, createProject, deleteProject } = listing
  return { ...state, projects, refresh, createProject, deleteProject }
}
