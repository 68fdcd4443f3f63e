import CropFree from '@mui/icons-material/CropFree'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Logout from '@mui/icons-material/Logout'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { useMemo, useState, type KeyboardEvent, type ReactNode } from 'react'
import { resolveBuild } from '../../motion/editing/buildParams.ts'
import {
  lookCategories,
  lookName,
  lookRefKey,
  resolveLook,
  type Look,
  type LookRef,
} from '../../motion/editing/looks.ts'
import { hasOutSide } from '../../motion/editing/transitions.ts'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { MotionBuildPreviewCanvas, usePreviewModel } from './preview/MotionBuildPreview.tsx'
import { sampleLayer } from './preview/previewSource.tsx'

interface Props {
  current: LookRef | undefined
  userLooks: readonly Look[]
  allLooks: readonly Look[]
  onPick: (ref: LookRef) => void
  onHover: (ref: LookRef | undefined) => void
}

const columns = 4
const badges = {
  leaves: { Icon: Logout, text: 'Leaves in exports (live never self-retires)' },
  masked: { Icon: CropFree, text: 'Masked' },
  saved: { Icon: FolderOutlined, text: 'Saved in this project' },
}
export const tileLook = {
  position: 'relative',
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 1fr)',
  alignContent: 'start',
  gap: 0.25,
  p: '3px',
  fontSize: 'var(--font-size-xs)',
  lineHeight: 1.2,
  borderRadius: 'var(--radius-md)',
  '&:hover, &:focus-visible': { bgcolor: 'var(--bg-surface)' },
  '&[aria-pressed=true]': { boxShadow: 'inset 0 0 0 2px var(--accent-main)' },
  '&[aria-disabled=true]': { opacity: 0.4 },
}

function LookTile({
  look,
  isReached,
  isSaved,
  ...props
}: Props & { look: LookRef; isReached: boolean; isSaved: boolean }) {
  const { current, allLooks, onPick, onHover } = props
  const [sample] = useState(() => sampleLayer('One two\nthree'))
  const [autoplays] = useState(() => !matchMedia('(prefers-reduced-motion: reduce)').matches)
  const [isHovered, setIsHovered] = useState(false)
  const [replayKey, setReplayKey] = useState(0)
  const resolved = useMemo(() => resolveLook(look, allLooks), [look, allLooks])
  const build = useMemo(() => resolveBuild(resolved), [resolved])
  const model = usePreviewModel(sample, build)
  const hover = (isOver: boolean) => () => {
    setIsHovered(isOver)
    onHover(isOver && resolved ? look : undefined)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === ' ' || (event.key === 'Enter' && !autoplays)) setReplayKey(replayKey + 1)
  }
  const shown = [
    build.masked && badges.masked,
    (hasOutSide(build) || build.outDurationMs > 0) && badges.leaves,
    isSaved && badges.saved,
  ]
  const name = lookName(look, allLooks)
  return (
    <ButtonBase
      aria-label={name}
      aria-pressed={!!current && lookRefKey(current) === lookRefKey(look)}
      aria-disabled={!resolved}
      title={resolved ? undefined : 'Not available in this version'}
      tabIndex={isReached ? 0 : -1}
      onClick={() => resolved && onPick(look)}
      onKeyDown={onKeyDown}
      // The space bar only plays the sample.
      onKeyUp={(event) => event.key === ' ' && event.preventDefault()}
      onPointerEnter={hover(true)}
      onPointerLeave={hover(false)}
      onFocusVisible={hover(true)}
      onBlur={hover(false)}
      sx={tileLook}
    >
      <MotionBuildPreviewCanvas {...{ model, build, replayKey }} playing={isHovered && autoplays} />
      {name}
      <Box sx={{ position: 'absolute', top: 5, right: 5, display: 'flex', color: '#fffa' }}>
        {shown.map((badge) => badge && <badge.Icon key={badge.text} titleAccess={badge.text} sx={{ fontSize: 11 }} />)}
      </Box>
    </ButtonBase>
  )
}

const steps: Record<string, number> = {
  ArrowRight: 1,
  ArrowLeft: -1,
  ArrowDown: columns,
  ArrowUp: -columns,
  Home: -Infinity,
  End: Infinity,
}

function TileGrid({ children }: { children: (reached: number) => ReactNode }) {
  const [reached, setReached] = useState(0)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = steps[event.key]
    if (step === undefined) return
    event.preventDefault()
    const tiles = Array.from(event.currentTarget.children) as HTMLElement[]
    tiles[Math.min(tiles.length - 1, Math.max(0, reached + step))]?.focus()
  }
  return (
    <Box
      role="group"
      aria-label="Looks"
      onKeyDown={onKeyDown}
      onFocus={({ currentTarget, target }) => setReached(Array.from(currentTarget.children).indexOf(target))}
      sx={{ display: 'grid', gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`, gap: 0.25 }}
    >
      {children(reached)}
    </Box>
  )
}

/** The Looks as tiles that play under the pointer. */
export function LooksGallery(props: Props) {
  const { userLooks } = props
  const [chosen, setChosen] = useState('gentle')
  const categories = useMemo(
    () => [
      ...lookCategories,
      { key: 'mine', label: 'Mine', refs: userLooks.map(({ id }): LookRef => ({ kind: 'swatch', id })) },
    ],
    [userLooks],
  )
  const { refs } = categories.find(({ key }) => key === chosen)!
  return (
    <>
      <Tabs
        aria-label="Look categories"
        variant="fullWidth"
        selectionFollowsFocus
        value={chosen}
        onChange={(_event, key: string) => setChosen(key)}
        sx={{ minHeight: 30 }}
      >
        {categories.map(({ key, label }) => (
          <Tab key={key} value={key} label={label} sx={{ minHeight: 30, minWidth: 0, py: 0, textTransform: 'none' }} />
        ))}
      </Tabs>
      {!refs.length && <Hint>Looks you save from the Look field land here, in this project.</Hint>}
      <TileGrid key={chosen}>
        {(reached) =>
          refs.map((look, at) => (
            <LookTile
              key={lookRefKey(look)}
              {...props}
              look={look}
              isReached={at === reached}
              isSaved={chosen === 'mine'}
            />
          ))
        }
      </TileGrid>
      <Hint>
        {[badges.leaves, badges.masked].map(({ Icon, text }) => (
          <Box key={text} component="span" sx={{ mr: 1.5, whiteSpace: 'nowrap' }}>
            <Icon sx={{ mr: 0.5, fontSize: 11, verticalAlign: '-1px' }} />
            {text}
          </Box>
        ))}
      </Hint>
    </>
  )
}
