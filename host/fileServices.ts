import { createAllowedPaths, type AllowedPaths } from './allowedPaths.ts'
import { LibraryWatchers } from './libraryWatchers.ts'
import { createSecretsFile, type SecretsFile } from './secretsFile.ts'
import { SharedProjectProbes } from './sharedProjectProbes.ts'
import { SharedProjectRegistry } from './sharedProjects.ts'
import { findSystemFolders, type SystemFolders } from './systemFolders.ts'
import { createWorkspaceRoot, type WorkspaceRoot } from './workspaceRoot.ts'

/** What the areas share when they touch the disk: one of each per program. */
export interface FileServices {
  systemFolders: SystemFolders
  allowedPaths: AllowedPaths
  workspaceRoot: WorkspaceRoot
  secrets: SecretsFile
  sharedProjects: SharedProjectRegistry
  sharedProjectProbes: SharedProjectProbes
  libraryWatchers: LibraryWatchers
}

export function createFileServices(userDataFolder: string, systemFolders = findSystemFolders()): FileServices {
  const workspaceRoot = createWorkspaceRoot({ userDataFolder, documentsFolder: systemFolders.documents })
  const sharedProjects = new SharedProjectRegistry({
    userDataFolder,
    getWorkspaceRoot: () => workspaceRoot.getWorkspaceRootMain(),
  })
  return {
    systemFolders,
    allowedPaths: createAllowedPaths({ userDataFolder, systemFolders }),
    workspaceRoot,
    secrets: createSecretsFile({ userDataFolder }),
    sharedProjects,
    sharedProjectProbes: new SharedProjectProbes(sharedProjects),
    libraryWatchers: new LibraryWatchers(),
  }
}
