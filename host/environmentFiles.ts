import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** What the surroundings or an earlier file already set keeps its value. */
export function applyEnvironmentText(text: string, variables: NodeJS.ProcessEnv): void {
  for (const line of text.split('\n').map((each) => each.trim())) {
    const at = line.indexOf('=')
    if (at < 0 || line.startsWith('#')) continue
    const key = line.slice(0, at).trim()
    if (key && !variables[key]) variables[key] = line.slice(at + 1).trim()
  }
}

export function readEnvironmentFiles(folder: string, variables = process.env): void {
  for (const name of ['.env', '.env.local']) {
    try {
      applyEnvironmentText(readFileSync(join(folder, name), 'utf8'), variables)
    } catch {
      // Most installations have none.
    }
  }
}
