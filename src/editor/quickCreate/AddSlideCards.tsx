import Close from '@mui/icons-material/Close'
import Search from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useMemo, useState, type KeyboardEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import {
  buildAddSlideOptions,
  filterSlideTypeOptions,
  preferredAddSlideKinds,
  type SlideTypeOption,
} from '../../content/quickCreate/slideTypes.ts'
import { formatSize } from '../../hooks/editorStore/canvasSize.ts'
import { pourEmptyRole } from '../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { listDesignRoles } from '../../services/projectFolder/library/roles/rolesRegistry.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import { useSlidePicture } from './usePreviews.ts'

interface Props {
  themeId: string | null
  onPick: (role: string) => void
  onClose: () => void
  /** It fills a dialog, which brings title and cross. */
  isRoomy?: boolean
}
const cardLook = {
  display: 'block',
  minWidth: 0,
  p: 0.5,
  border: '1px solid transparent',
  borderRadius: 'var(--radius-md)',
  '&:hover, &:focus-visible': { borderColor: 'primary.main', bgcolor: 'action.hover' },
}
const boxLook = {
  position: 'relative',

  display: 'grid',
  placeItems: 'center',
  mb: 0.25,
  bgcolor: '#050506',
  color: '#ffffffaa',
  fontSize: 10,
  fontStyle: 'italic',
  overflow: 'hidden',
  borderRadius: 'var(--radius-sm)',
}
const dotLook = {
  position: 'absolute',
  top: 3,
  right: 3,
  width: 6,
  height: 6,
  borderRadius: '50%',
  bgcolor: 'primary.main',
}

function RoleCard({
  option: { id: role, label },
  themeId,
  onPick,
}: Omit<Props, 'onClose'> & { option: SlideTypeOption }) {
  const formatId = useEditorStore((state) => state.activeFormatId)
  const { width, height } = useEditorStore(useShallow((state) => formatSize(state, state.activeFormatId)))
  const brandId = useEditorStore((state) => state.activeBrandId)
  const choice = useMemo(() => ({ role, themeId, brandId, formatIds: [formatId] }), [role, themeId, brandId, formatId])
  const poured = useLatestAnswer(choice, pourEmptyRole).answer
  const picture = useSlidePicture(poured, 0, 240).answer
  const source = poured?.templateSource
  const isLent = source === 'brand' || source === 'theme'
  const note = poured && !poured.slides[0]?.layers.length ? 'Starts blank' : !picture && 'Rendering…'
  return (
    <Tooltip
      describeChild
      disableInteractive
      enterDelay={600}
      title={`${label} — ${isLent ? `from the active ${source}` : 'default layout'}`}
    >
      <ButtonBase aria-label={`Add ${label} slide`} onClick={() => onPick(role)} sx={cardLook}>
        <Box sx={boxLook} style={{ aspectRatio: width / height }}>
          {picture && (
            <Box
              component="img"
              src={picture}
              alt=""
              data-preview-source={source}
              sx={{ position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' }}
            />
          )}
          <Box sx={{ position: 'relative' }}>{note}</Box>
          {isLent && <Box sx={dotLook} />}
        </Box>
        <Typography variant="caption" component="div" noWrap>
          {label}
        </Typography>
      </ButtonBase>
    </Tooltip>
  )
}

const recentKey = 'hesk-recent-slide-kinds'
const recentKinds = (): string[] => [readLocal<string[]>(recentKey) ?? []].flat()
const recordSlideKindPick = (id: string) =>
  preferredAddSlideKinds.includes(id) || writeLocal(recentKey, [...new Set([id, ...recentKinds()])].slice(0, 3))

/** Below a long list only their search would be in sight. */
const bringIntoSight = (cards: Element | null) => cards?.scrollIntoView({ block: 'start' })

export function AddSlideCards({ onClose, isRoomy, themeId, onPick }: Props) {
  const pick = (id: string) => {
    recordSlideKindPick(id)
    onPick(id)
  }
  const [search, setSearch] = useState('')
  const options = filterSlideTypeOptions(buildAddSlideOptions(listDesignRoles(), recentKinds()), search)
  const onKeyDown = (event: KeyboardEvent) => {
    const isSearching = event.target instanceof HTMLInputElement
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && isSearching && options[0]) pick(options[0].id)
    else return
    event.preventDefault()
  }
  return (
    <Box
      ref={bringIntoSight}
      component="section"
      aria-label="Add a slide"
      onKeyDown={onKeyDown}
      sx={isRoomy ? {} : { p: 0.5, border: '1px dashed var(--border-strong)', borderRadius: 'var(--radius-md)' }}
    >
      <Box sx={{ display: isRoomy ? 'none' : 'flex', alignItems: 'center', pl: 0.5 }}>
        <Typography variant="subtitle2" component="h3" sx={{ flex: 1 }}>
          Add a slide
        </Typography>
        <IconButton size="small" aria-label="Close add slide" onClick={onClose}>
          <Close sx={{ fontSize: 14 }} />
        </IconButton>
      </Box>
      <TextField
        autoFocus
        fullWidth
        size="small"
        placeholder="Search…"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
        slotProps={{
          htmlInput: { 'aria-label': 'Search' },
          input: { startAdornment: <Search sx={{ fontSize: 16, mr: 0.5 }} /> },
        }}
        sx={{ p: 0.5 }}
      />
      <Box sx={{ display: 'grid', gridTemplateColumns: `repeat(auto-fill, minmax(${isRoomy ? 160 : 84}px, 1fr))` }}>
        {options.map((option) => (
          <RoleCard key={option.id} option={option} themeId={themeId} onPick={pick} />
        ))}
      </Box>
      {!options.length && (
        <Typography sx={{ p: 1, color: 'text.secondary', fontSize: 12 }}>No matching slide type</Typography>
      )}
    </Box>
  )
}
