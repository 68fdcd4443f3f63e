import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

/** A compiled bridge to a device, which is built apart from the program and lies in `native/…/build/Release`. */
export function loadNativeModule<Bridge>(what: string, folder: string, name: string): Bridge {
  const codeFolder = dirname(fileURLToPath(import.meta.url))
  const paths = ['..', '../..', '../../..'].map((up) =>
    resolve(codeFolder, up, join(folder, 'build/Release', `${name}.node`)),
  )
  const found = paths.find((path) => existsSync(path))
  const failure = `Failed to load native ${what} addon`
  if (!found)
    throw new Error(`${failure}: ${name}.node is missing. Build it in ${folder}. Searched: ${paths.join(', ')}`)
  try {
    return createRequire(import.meta.url)(found) as Bridge
  } catch (error) {
    throw new Error(`${failure}. Cause: ${error instanceof Error ? error.message : String(error)}`, { cause: error })
  }
}
