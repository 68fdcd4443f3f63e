import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const isProgram = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The first of these programs on the search path or at one of the usual places; null when there is none. */
export function findProgram(names, places = []) {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const endings = process.platform === 'win32' ? ['.exe', ''] : ['']
  const onPath = names.flatMap((name) => folders.flatMap((folder) => endings.map((end) => join(folder, name + end))))
  return [...onPath, ...places].find(isProgram) ?? null
}

const windowsPlaces = (path) =>
  [process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA]
    .filter(Boolean)
    .map((root) => join(root, path))

export const findChromium = () =>
  (process.env.HESK_BROWSER && isProgram(process.env.HESK_BROWSER) && process.env.HESK_BROWSER) ||
  findProgram(
    ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'],
    [
      '/Applications/Chromium.app/Contents/MacOS/Chromium',
      '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
      '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
      ...windowsPlaces('Google/Chrome/Application/chrome.exe'),
      ...windowsPlaces('Microsoft/Edge/Application/msedge.exe'),
    ],
  )
export const findFfmpeg = () => findProgram(['ffmpeg'], ['/opt/homebrew/bin/ffmpeg', '/usr/local/bin/ffmpeg'])
export const findFfprobe = () => findProgram(['ffprobe'], ['/opt/homebrew/bin/ffprobe', '/usr/local/bin/ffprobe'])
