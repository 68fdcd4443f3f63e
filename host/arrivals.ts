import { resolve } from 'node:path'
import { firstLinkInArgv, setupDeepLinkHandlers } from './deepLinks.ts'
import type { Host } from './host.ts'
import { firstOpenableInArgv } from './openedFileKind.ts'
import { registerOpenedFiles } from './openedFiles.ts'

/** Files and links that this launch, or a later one of the same program, was given. */
export function registerArrivals(host: Host): void {
  const deliverFile = registerOpenedFiles(host)
  const deliverLink = setupDeepLinkHandlers(host)

  const take = ({ argv, cwd }: { argv: string[]; cwd: string }) => {
    const [file, link] = [firstOpenableInArgv(argv), firstLinkInArgv(argv)]
    if (file) void deliverFile(resolve(cwd, file))
    if (link) deliverLink(link)
  }
  take({ argv: host.launch.givenArguments, cwd: host.launch.workingFolder })
  host.shell.on('secondLaunch', (launch) => {
    if (host.isQuitting()) return false
    void host.revealMainWindow()
    take(launch)
    return true
  })
}
