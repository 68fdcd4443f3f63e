import AccountCircleOutlined from '@mui/icons-material/AccountCircleOutlined'
import ArrowBack from '@mui/icons-material/ArrowBack'
import Favorite from '@mui/icons-material/Favorite'
import FavoriteBorder from '@mui/icons-material/FavoriteBorder'
import Search from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, useState } from 'react'
import { recordUserAction } from '../../services/app/userActions.ts'
import type { BrowseView } from '../../hooks/editorStore/catalogSlice.ts'
import { loadCatalog, refreshInstalledPacks } from '../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { catalogDiagnostics } from '../../services/packs/catalogClient.ts'
import { loadCatalogFavourites } from '../../services/packs/favourites.ts'
import { CatalogHome } from './CatalogHome.tsx'
import { CatalogCategoryPage, CatalogFavouritesPage, CatalogSearchPage } from './listPages.tsx'
import { PackPage } from './PackPage.tsx'

catalogDiagnostics.catalogEvent = recordUserAction
const { getState } = useEditorStore
const searchAfterMs = 300
const leastSearchLength = 3

/** One search is one step back, however often its words changed. */
function search(query: string): void {
  if (getState().browseView.screen === 'search') getState().navigateBack()
  if (query.length >= leastSearchLength) getState().navigateTo({ screen: 'search', query })
}

function SearchField({ view }: { view: BrowseView }) {
  const [typed, setTyped] = useState<{ text: string; over: BrowseView } | null>(null)
  const timer = useRef(0)
  useEffect(() => () => clearTimeout(timer.current), [])
  const type = (text: string) => {
    setTyped({ text, over: view })
    clearTimeout(timer.current)
    timer.current = window.setTimeout(() => {
      // Whoever has opened a pack meanwhile stays there.
      if (getState().browseView !== view) return
      search(text.trim())
      setTyped({ text, over: getState().browseView })
    }, searchAfterMs)
  }
  const startAdornment = <Search fontSize="small" sx={{ mr: 1, color: 'text.secondary' }} />
  return (
    <TextField
      placeholder="Search packs…"
      value={typed?.over === view ? typed.text : view.screen === 'search' ? view.query : ''}
      onChange={(event) => type(event.target.value)}
      slotProps={{ input: { startAdornment }, htmlInput: { 'aria-label': 'Search packs' } }}
      sx={{ flex: '0 1 420px', mx: 'auto' }}
    />
  )
}

function SearchBar({ view }: { view: BrowseView }) {
  const canGoBack = useEditorStore((state) => state.browseHistory.length > 0)
  const isFavourites = view.screen === 'favourites'
  const toggleFavourites = () =>
    isFavourites ? getState().navigateBack() : getState().navigateTo({ screen: 'favourites' })
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, px: 3, py: 1, borderBottom: 1, borderColor: 'divider' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, width: 120 }}>
        {canGoBack && (
          <IconButton aria-label="Back" edge="start" onClick={() => getState().navigateBack()}>
            <ArrowBack fontSize="small" />
          </IconButton>
        )}
        <Typography variant="h4" component="h1">
          Packs
        </Typography>
      </Box>
      <SearchField view={view} />
      <Box sx={{ display: 'flex', justifyContent: 'flex-end', width: 120 }}>
        <Tooltip title="Favourites">
          <IconButton aria-pressed={isFavourites} onClick={toggleFavourites}>
            {isFavourites ? <Favorite fontSize="small" color="error" /> : <FavoriteBorder fontSize="small" />}
          </IconButton>
        </Tooltip>
        <Tooltip title="Account">
          <IconButton edge="end" onClick={() => getState().requestOpenAccountMenu()}>
            <AccountCircleOutlined fontSize="small" />
          </IconButton>
        </Tooltip>
      </Box>
    </Box>
  )
}

function Page({ view }: { view: BrowseView }) {
  if (view.screen === 'pack') return <PackPage slug={view.slug} />
  if (view.screen === 'search') return <CatalogSearchPage text={view.query} />
  if (view.screen === 'category') return <CatalogCategoryPage {...view} />
  return view.screen === 'favourites' ? <CatalogFavouritesPage /> : <CatalogHome />
}

/** The maker's content packs. Nothing is asked of the network until somebody comes here. */
export function CatalogBrowser() {
  const view = useEditorStore((state) => state.browseView)
  useEffect(() => {
    void loadCatalog()
    void loadCatalogFavourites()
    refreshInstalledPacks().catch((error: unknown) =>
      console.warn('[packHydration] the downloads could not be read', error),
    )
  }, [])
  return (
    <Box component="main" sx={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
      <SearchBar view={view} />
      <Box key={JSON.stringify(view)} sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
        <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 3, maxWidth: 1400, mx: 'auto', p: 3 }}>
          <Page view={view} />
        </Box>
      </Box>
    </Box>
  )
}
