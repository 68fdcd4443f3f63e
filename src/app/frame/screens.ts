import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import BrushOutlined from '@mui/icons-material/BrushOutlined'
import CollectionsOutlined from '@mui/icons-material/CollectionsOutlined'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import HomeOutlined from '@mui/icons-material/HomeOutlined'
import Language from '@mui/icons-material/Language'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import TimelineIcon from '@mui/icons-material/Timeline'
import { createElement, lazy, type ComponentType, type ReactElement } from 'react'
// Not loaded on demand: the window would show a waiting sign for a third of a second first.
import { DashboardMode } from '../../home/dashboard/index.ts'

export interface Screen {
  /** The editor mode that shows it. */
  key: string
  label: string
  Icon: ComponentType<{ sx?: object }>
  Screen: ComponentType | null
  needs?: 'timeline' | 'timeline-and-admin'
  /** It is reached from the start screen, whose tab stands for it. */
  isBehindHome?: boolean
}
const from = (load: () => Promise<ComponentType>) => lazy(async () => ({ default: await load() }))

/** In the order of the tabs. An area gives its screen here; a mode without one has no tab. */
export const screens: readonly Screen[] = [
  { key: 'home', label: 'Home', Icon: HomeOutlined, Screen: DashboardMode },
  {
    key: 'packs',
    label: 'Packs',
    Icon: CollectionsOutlined,
    Screen: from(async () => (await import('../../packs/index.ts')).loadCatalogBrowser()),
    isBehindHome: true,
  },
  {
    key: 'projects',
    label: 'Projects',
    Icon: FolderOutlined,
    Screen: from(async () => (await import('../../home/projects/index.ts')).ProjectsScreen),
  },
  {
    key: 'design',
    label: 'Create',
    Icon: BrushOutlined,
    Screen: from(async () => (await import('../../editor/index.ts')).loadDesignScreen()),
  },
  {
    key: 'document',
    label: 'Edit',
    Icon: ArticleOutlined,
    Screen: from(async () => (await import('../../documents/index.ts')).loadDocumentScreen()),
  },
  {
    key: 'timeline',
    label: 'Timeline',
    Icon: TimelineIcon,
    Screen: from(async () => (await import('../../editor/index.ts')).loadTimelineScreen()),
    needs: 'timeline',
  },
  {
    key: 'control',
    label: 'Present',
    Icon: SlideshowOutlined,
    Screen: from(async () => (await import('../../control/index.ts')).loadPresentScreen()),
  },
  {
    key: 'website',
    label: 'Website',
    Icon: Language,
    Screen: from(async () => (await import('../../website/index.ts')).loadWebsiteScreen()),
    needs: 'timeline-and-admin',
  },
]
/** Where a mode leads whose own screen isn't there. */
export const showScreen = (mode: string): ReactElement =>
  createElement(screens.find(({ key }) => key === mode)?.Screen ?? DashboardMode)

export const listTabs = (isTimelineOn: boolean, isAdmin: boolean): Screen[] =>
  screens.filter(
    ({ Screen, needs, isBehindHome }) =>
      Screen && !isBehindHome && (!needs || (isTimelineOn && (needs === 'timeline' || isAdmin))),
  )
