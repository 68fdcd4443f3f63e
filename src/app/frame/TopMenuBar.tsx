import { ActiveThemeChip } from '../../themes/index.ts'

import Box from '@mui/material/Box'
import { UserMenu } from './account/UserMenu.tsx'
import { DocumentTitle } from './DocumentTitle.tsx'
import { EncodingNotice } from './EncodingNotice.tsx'
import { FormatButton } from './formats/FormatButton.tsx'
import { LanguageButton } from './languages/LanguageButton.tsx'
import { MenuBar } from './menus/MenuBar.tsx'
import { ModeSwitcher } from './ModeSwitcher.tsx'
import { BackgroundTasksButton } from './tasks/BackgroundTasksButton.tsx'

export const TopMenuBar = () => (
  <Box
    component="header"
    sx={{
      position: 'relative',
      zIndex: 'appBar',
      flexShrink: 0,
      display: 'flex',
      alignItems: 'center',
      gap: 1.5,
      height: 44,
      px: 1,
      bgcolor: 'var(--bg-paper)',
      borderBottom: '1px solid var(--border-default)',
    }}
  >
    {/* Both sides are equally wide, so that the modes stand in the middle, unless that leaves the name no room. */}
    <Box
      sx={{ flex: '1 1 0', display: 'flex', minWidth: 'min-content', '@media (max-width: 1279px)': { flexGrow: 0 } }}
    >
      <MenuBar />
    </Box>
    <ModeSwitcher />
    <Box sx={{ flex: '1 1 0', display: 'flex', alignItems: 'center', justifyContent: 'flex-end', gap: 1, minWidth: 0 }}>
      <EncodingNotice />
      <ActiveThemeChip />
      <FormatButton />
      <LanguageButton />
      <DocumentTitle />
      <BackgroundTasksButton />
      <UserMenu />
    </Box>
  </Box>
)
