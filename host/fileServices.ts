import { createAllowedPaths, type AllowedPaths } from './allowedPaths.ts'
import { MovedPaths } from './files/movedPaths.ts'
import { LibraryWatchers } from './libraryWatchers.ts'
import { createSealer, type Sealer } from './sealer.ts'
import { createSecretsFile, type SecretsFile } from './secretsFile.ts'
import { SharedProjectProbes } from './sharedProjectProbes.ts'
import { SharedProjectRegistry } from './sharedProjects.ts'
import type { Shell } from './shell/shell.ts'
import { findSystemFolders, type SystemFolders } from './systemFolders.ts'
import { createWorkspaceRoot, type WorkspaceRoot } from './workspaceRoot.ts'

/** What the areas share when they touch the disk: one of each per program. */
export interface FileServices {
  systemFolders: SystemFolders
  allowedPaths: AllowedPaths
  workspaceRoot: WorkspaceRoot
  sealer: Sealer
  secrets: SecretsFile
  sharedProjects: SharedProjectRegistry
  sharedProjectProbes: SharedProjectProbes
  libraryWatchers: LibraryWatchers
  movedPaths: MovedPaths
}

export function createFileServices(
  userDataFolder: string,
  keyring: Shell['secrets'],
  systemFolders = findSystemFolders(),
): FileServices {
  const sealer = createSealer(keyring)
  const workspaceRoot = createWorkspaceRoot({ userDataFolder, documentsFolder: systemFolders.documents })
  const sharedProjects = new SharedProjectRegistry({
    userDataFolder,
    getWorkspaceRoot: () => workspaceRoot.getWorkspaceRootMain(),
  })
  return {
    systemFolders,
    allowedPaths: createAllowedPaths({ userDataFolder, systemFolders }),
    workspaceRoot,
    sealer,
    secrets: createSecretsFile({ userDataFolder, sealer }),
    sharedProjects,
    sharedProjectProbes: new SharedProjectProbes(sharedProjects),
    libraryWatchers: new LibraryWatchers(),
    movedPaths: new MovedPaths(),
  }
}
