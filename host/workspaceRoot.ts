import { rmSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { readStateFile, writeStateFile } from './stateFile.ts'

/** The host's own copy of the page's workspace folder, for services that run without asking a page. */
export interface WorkspaceRoot {
  getWorkspaceRootMain(): string
  /** The root and, where pages reach it through a link, the path that they use. */
  workspaceRootSpellings(): string[]
  setWorkspaceRootMain(root: string): Promise<void>
  clearWorkspaceRootMainOverride(): void
}

export function createWorkspaceRoot(options: { userDataFolder: string; documentsFolder: string }): WorkspaceRoot {
  const file = join(options.userDataFolder, 'workspace-root.json')
  let cached = ''
  let asGiven = ''

  const load = () => {
    const stored = (readStateFile(file) as { root?: unknown } | null | undefined)?.root
    return typeof stored === 'string' && stored ? stored : join(options.documentsFolder, 'Hesk Editor')
  }
  const getWorkspaceRootMain = () => (cached ||= load())

  return {
    getWorkspaceRootMain,
    workspaceRootSpellings: () => [...new Set([getWorkspaceRootMain(), asGiven].filter(Boolean))],
    async setWorkspaceRootMain(root) {
      // Known at once: resolving links can wait long on a volume that is asleep.
      cached = asGiven = root
      const real = await realpath(root).catch(() => root)
      if (asGiven !== root) return
      cached = real
      writeStateFile(file, { root: real })
    },
    clearWorkspaceRootMainOverride() {
      cached = asGiven = ''
      rmSync(file, { force: true })
    },
  }
}
