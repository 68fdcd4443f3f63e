import PersonOutline from '@mui/icons-material/PersonOutlined'
import Avatar from '@mui/material/Avatar'
import Badge from '@mui/material/Badge'
import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { contentSiteBase } from '../../../services/app/makerServices.ts'
import { openWebAddress } from '../../../services/app/openWebAddress.ts'
import { framePorts, type SignedInUser } from '../../../ui/requests/framePorts.ts'
import { openSettings } from '../../../ui/requests/panelRequests.ts'
import { useOpenRequest } from './UserMenu.tsx'
import { useUpdaterState } from './useUpdaterState.ts'

const openAccountPage = () => openWebAddress(`${contentSiteBase()}/account`)
const openOrganization = () => openSettings('organization')

const openProjects = () => useEditorStore.getState().setEditorMode('projects')

const Picture = ({ user, size }: { user: SignedInUser; size: number }) => (
  <Avatar src={user.avatar} alt="" sx={{ width: size, height: size, bgcolor: 'var(--bg-surface)' }}>
    <PersonOutline sx={{ fontSize: size * 0.6, color: 'var(--text-secondary)' }} />
  </Avatar>
)
const Status = ({ children }: { children: ReactNode }) => (
  <Typography variant="caption" sx={{ ml: 'auto', pl: 3, color: 'text.secondary' }}>
    {children}
  </Typography>
)

export function UserMenuDropdown({ user }: { user: SignedInUser }) {
  const { account } = framePorts.use()
  const { state: update, appVersion } = useUpdaterState()
  const [button, setButton] = useState<HTMLElement | null>(null)
  const [isOpen, setOpen] = useState(false)
  useOpenRequest(() => setOpen(true))
  const close = () => setOpen(false)
  const closeAnd = (act?: (() => unknown) | null) => () => {
    close()
    act?.()
  }
  const isReady = update.status === 'ready'
  const isLoading = update.status === 'downloading'
  const name = user.displayName || user.email || 'Account'
  const title = isReady ? 'Update ready to install' : isLoading ? 'Downloading update…' : name
  return (
    <>
      <Tooltip title={title}>
        <IconButton
          ref={setButton}
          aria-label={`Account: ${name}`}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          sx={{ p: 0.25 }}
        >
          <Badge
            variant="dot"
            overlap="circular"
            color={isReady ? 'success' : 'info'}
            invisible={!isReady && !isLoading}
          >
            <Picture user={user} size={30} />
          </Badge>
        </IconButton>
      </Tooltip>
      <Menu anchorEl={button} open={isOpen} onClose={close} slotProps={{ paper: { sx: { minWidth: 240 } } }}>
        <Box role="presentation" sx={{ display: 'flex', alignItems: 'center', gap: 1.25, px: 2, pt: 1, pb: 1.5 }}>
          <Picture user={user} size={36} />
          <Box sx={{ minWidth: 0 }}>
            <Typography variant="subtitle1" noWrap>
              {user.displayName}
            </Typography>
            <Typography variant="caption" component="p" noWrap sx={{ color: 'text.secondary' }}>
              {user.email}
            </Typography>
          </Box>
        </Box>
        <MenuItem onClick={closeAnd(() => openSettings('connections'))}>Cloud Storage</MenuItem>
        <MenuItem onClick={closeAnd(openProjects)}>Projects</MenuItem>
        <Divider />
        {account.isOrganizationAccount ? (
          <MenuItem onClick={closeAnd(openOrganization)}>Organization</MenuItem>
        ) : (
          <MenuItem onClick={closeAnd(openAccountPage)}>Account Settings</MenuItem>
        )}
        {(isReady || isLoading) && <Divider />}
        {isReady && (
          <MenuItem onClick={closeAnd(() => globalThis.desktopAPI?.updater.restartAndInstall())}>
            Restart to update
            <Status>{update.updateVersion ? `v${update.updateVersion}` : 'Ready'}</Status>
          </MenuItem>
        )}
        {isLoading && (
          <MenuItem aria-disabled disableRipple>
            Downloading update…
            <Status>{update.percent === undefined ? '' : `${Math.round(update.percent)}%`}</Status>
          </MenuItem>
        )}
        <Divider />
        <MenuItem onClick={closeAnd(account.logout)}>Sign Out</MenuItem>
        {appVersion && (
          <Typography variant="caption" component="p" sx={{ px: 2, pt: 0.5, color: 'text.disabled' }}>
            {`Hesk Editor v${appVersion}`}
          </Typography>
        )}
      </Menu>
    </>
  )
}
