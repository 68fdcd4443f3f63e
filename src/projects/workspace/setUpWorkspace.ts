import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import { setWorkspaceRoot } from './setWorkspaceRoot.ts'
import { switchWorkspaceRoot } from './switchWorkspaceRoot.ts'

/** Makes the folder the workspace, complete on the disk. Answers what went wrong, in words for the person. */
export async function setUpWorkspace(path: string): Promise<string | null> {
  try {
    if (path === (await getWorkspaceRoot())) {
      await setWorkspaceRoot(path)
      await getProjectListing().refresh()
    } else {
      const answer = await switchWorkspaceRoot(path)
      if (!answer.ok) return answer.reason
    }
    return null
  } catch (error) {
    return (error instanceof Error && error.message) || 'Failed to set up the workspace folder.'
  }
}
