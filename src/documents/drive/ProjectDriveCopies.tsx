import { useStoredDocuments } from '../workspace/useStoredDocuments.ts'
import { listDriveLinkedDocuments } from './driveCopies.ts'
import { DriveCopiesBanner } from './DriveCopiesReview.tsx'

export function ProjectDriveCopies() {
  const { stored, reload } = useStoredDocuments()
  return <DriveCopiesBanner candidates={listDriveLinkedDocuments(stored)} onChanged={reload} />
}
