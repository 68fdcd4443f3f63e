import { counted } from '../../../services/app/amountTexts.ts'
import ChevronRight from '@mui/icons-material/ChevronRight'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { ExportDialogFrame } from '../../../exports/dialogs/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { Address } from '../../../services/presentationSystems/records.ts'
import {
  themeThumbnailRoute,
  type ProPresenterTheme,
  type ProPresenterThemeSlide,
  type ThemeGroup,
} from '../../../services/proPresenter/network/themes.ts'
import { ProPresenterPicture } from '../ProPresenterPicture.tsx'
import { useConnectedAddress } from './useConnectedAddress.ts'

const { getState } = useEditorStore
const quiet = { color: 'text.secondary' }

interface ThemeProps {
  theme: ProPresenterTheme
  address: Address
}

const ProPresenterThemeSlidePreview = ({
  theme,
  slide: { id, size },
  address,
}: ThemeProps & { slide: ProPresenterThemeSlide }) => (
  <Box sx={{ maxWidth: 480 }}>
    <ProPresenterPicture
      {...address}
      route={themeThumbnailRoute(theme.id.uuid, id.uuid, 400)}
      alt={id.name || 'Slide preview'}
    />
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1 }}>
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Typography noWrap>{id.name || 'Untitled Slide'}</Typography>
        {size && <Typography variant="body2" sx={quiet}>{`${size.width} x ${size.height}`}</Typography>}
      </Box>
      <Button onClick={() => toastService.info('Theme editing coming soon')}>Edit in Canvas</Button>
      <Button onClick={() => toastService.info('Theme trigger coming soon')}>Trigger</Button>
    </Box>
  </Box>
)

const slideLook = {
  flex: 'none',
  width: 132,
  overflow: 'hidden',
  border: '2px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover, &.Mui-focusVisible': { borderColor: 'text.secondary' },
  '&[aria-pressed=true]': { borderColor: 'primary.main' },
}

function ThemeSlides({ theme, address }: ThemeProps) {
  const { id: themeId, slides = [] } = theme
  const selected = useEditorStore(({ ppActiveThemeId, ppActiveThemeSlideId }) =>
    ppActiveThemeId === themeId.uuid ? slides.find(({ id }) => id.uuid === ppActiveThemeSlideId) : undefined,
  )
  const toggle = (slide: ProPresenterThemeSlide) =>
    slide === selected
      ? getState().setPPActiveTheme(null, null)
      : getState().setPPActiveTheme(themeId.uuid, slide.id.uuid)
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1 }}>
      <Typography variant="body2">{themeId.name}</Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        {slides.map((slide) => (
          <ButtonBase
            key={slide.id.uuid}
            aria-label={slide.id.name || 'Untitled Slide'}
            aria-pressed={slide === selected}
            onClick={() => toggle(slide)}
            sx={slideLook}
          >
            <ProPresenterPicture {...address} route={themeThumbnailRoute(themeId.uuid, slide.id.uuid, 200)} />
          </ButtonBase>
        ))}
      </Box>
      {selected && <ProPresenterThemeSlidePreview theme={theme} slide={selected} address={address} />}
    </Box>
  )
}

function ProPresenterThemeGroup({
  group,
  address,
  depth = 0,
}: {
  group: ThemeGroup
  address: Address
  depth?: number
}) {
  const { id, themes = [], groups = [] } = group
  const [isExpanded, setExpanded] = useState(depth === 0)
  const hasContent = themes.length + groups.length > 0
  return (
    <div>
      <ButtonBase
        focusRipple
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
        sx={{ gap: 0.75, py: 0.5, pr: 1, borderRadius: 1 }}
      >
        <ChevronRight
          fontSize="small"
          sx={{ visibility: hasContent ? 'visible' : 'hidden', rotate: isExpanded ? '90deg' : '0deg' }}
        />
        <Typography component="span" sx={{ fontWeight: 600 }}>
          {id.name}
        </Typography>
        <Typography component="span" variant="body2" sx={quiet}>{`(${counted(themes.length, 'theme')})`}</Typography>
      </ButtonBase>
      {isExpanded && hasContent && (
        <Box sx={{ display: 'grid', gap: 1.5, mt: 0.75, pl: 3.25 }}>
          {themes.map((theme) => (
            <ThemeSlides key={theme.id.uuid} theme={theme} address={address} />
          ))}
          {groups.map((inner) => (
            <ProPresenterThemeGroup key={inner.id.uuid} group={inner} address={address} depth={depth + 1} />
          ))}
        </Box>
      )}
    </div>
  )
}

const Notice = ({ children }: { children: ReactNode }) => (
  <Box role="status" sx={{ display: 'grid', justifyItems: 'center', gap: 1, py: 6, ...quiet }}>
    {children}
  </Box>
)

function ThemeGroups() {
  const address = useConnectedAddress()
  const groups = useEditorStore((state) => state.ppThemeGroups)
  if (!address)
    return (
      <Notice>
        <div>Not connected to ProPresenter.</div>
        <div>Connect in Settings to browse themes.</div>
      </Notice>
    )
  if (!groups)
    return (
      <Notice>
        <CircularProgress size={24} aria-hidden />
        Loading themes...
      </Notice>
    )
  if (!groups.length) return <Notice>ProPresenter lists no themes.</Notice>
  return groups.map((group) => <ProPresenterThemeGroup key={group.id.uuid} group={group} address={address} />)
}

export const ProPresenterThemesDialog = () => (
  <ExportDialogFrame
    title="ProPresenter Themes"
    Icon={PaletteOutlined}
    maxWidth="md"
    isBusy={false}
    onClose={() => getState().closePPThemeBrowser()}
    actions={null}
  >
    <ThemeGroups />
  </ExportDialogFrame>
)
