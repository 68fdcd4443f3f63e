import { connectAtLaunch } from '../../hooks/presentationSystems/connectAtLaunch.ts'
import { runConfigMigration } from '../../services/app/configMigration.ts'
import { errorLogger, setCrashReporter } from '../../services/app/errorLogger.ts'
import { loadMakerSettings } from '../../services/app/makerServices.ts'
import { loadSecrets } from '../../services/app/secrets.ts'
import { pushWorkspaceRootToMain } from '../../services/app/workspaceRoot.ts'
import { captureCrashException, initCrashReporting } from '../observability/crashReports.ts'
import { applySavedTokens } from '../../ui/theme/tokenOverrides.ts'
import { adoptPendingWorkspaceRoot } from '../../projects/workspace/pendingWorkspaceRoot.ts'
import { CrashLogger } from './CrashLogger.ts'

async function startCrashReports(): Promise<void> {
  const version = await globalThis.desktopAPI?.getVersion?.().catch(() => undefined)
  const address = import.meta.env?.VITE_CRASH_REPORTER_ADDRESS as string | undefined
  const channel = import.meta.env?.DEV ? 'development' : 'latest'
  await initCrashReporting({
    ...(address && { crashReporterAddress: address }),
    app: 'hesk-editor',
    version: version ?? '0',
    channel,
  })
}
const quietly = (work: Promise<unknown>, what: string) =>
  work.catch((error: unknown) => console.warn(`[startup] ${what} failed:`, error))

async function loadSignIns(): Promise<void> {
  await quietly(runConfigMigration(), 'Moving sign-in records')
  await quietly(loadSecrets(), 'Reading sign-in records')
}
let signIns: Promise<void> | null = null
/** A locked keyring first asks the person for its password. */
export const signInsLoaded = (): Promise<void> => (signIns ??= loadSignIns())
const signInPatienceMs = 3000
/** Those that asked before show no account yet. */
function tellScreens(): void {
  for (const service of ['pco', 'gdrive', 'dropbox']) dispatchEvent(new Event(`${service}-auth-changed`))
}

async function prepare(): Promise<void> {
  applySavedTokens()
  setCrashReporter(captureCrashException)
  errorLogger.init()
  CrashLogger()
  void quietly(startCrashReports(), 'Crash reporting')
  const settings = quietly(loadMakerSettings(), 'Reading settings')
  // The project, and with it the show, does not wait until somebody answers.
  const isLate = await Promise.race([
    signInsLoaded().then(() => false),
    new Promise<boolean>((resolve) => setTimeout(resolve, signInPatienceMs, true)),
  ])
  if (isLate) void signInsLoaded().then(tellScreens)
  await settings
  await adoptPendingWorkspaceRoot()
  void quietly(pushWorkspaceRootToMain(), 'Telling the host the workspace')
  connectAtLaunch()
}

let prepared: Promise<void> | null = null
/** Once for the window; the first screen is painted meanwhile. */
export const prepareWindow = (): Promise<void> => (prepared ??= prepare())
