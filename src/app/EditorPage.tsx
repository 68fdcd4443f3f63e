import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { CrashScreen } from './errors/CrashScreen.tsx'
import { ErrorBoundary } from './errors/ErrorBoundary.tsx'
import { EditorFrame } from './frame/EditorFrame.tsx'
import { FontPreloader } from './startup/FontPreloader.ts'
import { joinProject } from './startup/joinProject.ts'
import { UsageConsentDialog } from './startup/UsageConsentDialog.tsx'
import { V2ProjectInitializer } from './startup/V2ProjectInitializer.tsx'
import { editorTheme } from './theme/index.ts'

joinProject()

export const EditorPage = () => (
  <ErrorBoundary componentName="App" fallback={<CrashScreen />}>
    <ThemeProvider theme={editorTheme}>
      <CssBaseline />
      <EditorFrame />
      <V2ProjectInitializer />
      <FontPreloader />
      <UsageConsentDialog />
    </ThemeProvider>
  </ErrorBoundary>
)
