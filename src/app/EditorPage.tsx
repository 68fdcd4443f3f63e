import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { ProjectFolderProvider } from '../hooks/projectFolder/useProjectFolderV2.tsx'
import { AppRoot } from './root/AppRoot.tsx'
import { CrashScreen } from '../ui/errors/CrashScreen.tsx'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary.tsx'
import { FontPreloader } from './startup/FontPreloader.ts'
import { prepareWindow } from './startup/prepareWindow.ts'
import { UsageConsentDialog } from './startup/UsageConsentDialog.tsx'
import { V2ProjectInitializer } from './startup/V2ProjectInitializer.tsx'
import { editorTheme } from '../ui/theme/themes.ts'
import { noteCrashScreen } from './startup/brokenStarts.ts'

void prepareWindow()

export const EditorPage = () => (
  <ErrorBoundary componentName="App" fallback={<CrashScreen />} onError={noteCrashScreen}>
    <ThemeProvider theme={editorTheme}>
      <ProjectFolderProvider>
        <CssBaseline />
        <AppRoot />
        <V2ProjectInitializer />
        <FontPreloader />
        <UsageConsentDialog />
      </ProjectFolderProvider>
    </ThemeProvider>
  </ErrorBoundary>
)
