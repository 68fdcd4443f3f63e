import CssBaseline from '@mui/material/CssBaseline'
import { ThemeProvider } from '@mui/material/styles'
import { renderToStaticMarkup } from 'react-dom/server'
import { gatherCommands } from '../commands/gatherCommands.ts'
import { TopMenuBar } from '../frame/TopMenuBar.tsx'
import { editorTheme } from '../../ui/theme/themes.ts'

gatherCommands()
/** Run by the build: the editor's bar as text, which its window shows before the scripts have come. */
process.stdout.write(
  renderToStaticMarkup(
    <ThemeProvider theme={editorTheme}>
      <CssBaseline />
      <TopMenuBar />
    </ThemeProvider>,
  ),
  () => process.exit(),
)
