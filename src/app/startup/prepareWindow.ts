import { connectAtLaunch } from '../../hooks/presentationSystems/connectAtLaunch.ts'
import { runConfigMigration } from '../../services/app/configMigration.ts'
import { errorLogger, setCrashReporter } from '../../services/app/errorLogger.ts'
import { loadMakerSettings } from '../../services/app/makerServices.ts'
import { loadSecrets } from '../../services/app/secrets.ts'
import { pushWorkspaceRootToMain } from '../../services/app/workspaceRoot.ts'
import { captureCrashException, initCrashReporting } from '../observability/crashReports.ts'
import { applySavedTokens } from '../theme/tokenOverrides.ts'
import { adoptPendingWorkspaceRoot } from '../workspace/pendingWorkspaceRoot.ts'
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

async function prepare(): Promise<void> {
  applySavedTokens()
  setCrashReporter(captureCrashException)
  errorLogger.init()
  CrashLogger()
  void quietly(startCrashReports(), 'Crash reporting')
  await quietly(runConfigMigration(), 'Moving sign-in records')
  await quietly(Promise.all([loadSecrets(), loadMakerSettings()]), 'Reading sign-in records')
  await adoptPendingWorkspaceRoot()
  void quietly(pushWorkspaceRootToMain(), 'Telling the host the workspace')
  connectAtLaunch()
}

let prepared: Promise<void> | null = null
/** Once for the window. Whoever asks for sign-in records waits for it; the first screen is painted meanwhile. */
export const prepareWindow = (): Promise<void> => (prepared ??= prepare())
