import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { Stage } from '../editor/index.ts'
import { editorTheme } from './theme/index.ts'

export const EditorPage = () => (
  <ThemeProvider theme={editorTheme}>
    <CssBaseline />
    <Stage />
  </ThemeProvider>
)
