import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

export interface SystemFolders {
  home: string
  documents: string
  downloads: string
  temp: string
}

/** Linux desktops name these folders in the user's language and write down which is which. */
function readUserFolders(home: string): Partial<Record<string, string>> {
  const settings = process.env.XDG_CONFIG_HOME || join(home, '.config')
  try {
    const lines = readFileSync(join(settings, 'user-dirs.dirs'), 'utf8').matchAll(/^\s*XDG_(\w+)_DIR="(.+)"/gm)
    // A folder that the person deleted is written as "$HOME/".
    return Object.fromEntries([...lines].map(([, name, path]) => [name, resolve(path!.replace(/^\$HOME/, home))]))
  } catch {
    return {}
  }
}

export function findSystemFolders(home = homedir()): SystemFolders {
  const named = process.platform === 'linux' ? readUserFolders(home) : {}
  return {
    home,
    documents: named.DOCUMENTS ?? join(home, 'Documents'),
    downloads: named.DOWNLOAD ?? join(home, 'Downloads'),
    temp: tmpdir(),
  }
}
