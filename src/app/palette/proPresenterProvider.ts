import BrushOutlined from '@mui/icons-material/BrushOutlined'
import PlayArrowOutlined from '@mui/icons-material/PlayArrowOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import { connectedProPresenter } from '../../hooks/editorStore/presentationSystemsSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { originOf, type Address } from '../../services/presentationSystems/records.ts'
import {
  listProPresenterEntries,
  matchingEntries,
  pathOfEntry,
  type ProPresenterEntry,
} from '../../services/proPresenter/libraryEntries.ts'
import { readProPresenterUuid } from '../../services/proPresenter/libraryFiles.ts'
import { triggerLibraryPresentation } from '../../services/proPresenter/network/libraries.ts'
import { slideThumbnailRoute } from '../../services/proPresenter/network/requests.ts'
import { addToPlaylist } from './libraryProvider.ts'
import type {
  NamedPresentation,
  PaletteAction,
  PaletteContext,
  PaletteProvider,
  PaletteResult,
} from '../../ui/palette/types.ts'

const providerId = 'propresenter'
const shownWithoutQuery = 20
const identifiedAtOnce = 25

const identified = async (entry: ProPresenterEntry): Promise<ProPresenterEntry> =>
  entry.uuid || !entry.path ? entry : { ...entry, uuid: await readProPresenterUuid(entry.path) }

const presentationOf = ({ uuid, libraryId, name }: ProPresenterEntry): NamedPresentation => ({
  ref: { source: 'pp', uuid, ...(libraryId && { libraryId }) },
  name,
})

function proPresenterEntryActions(
  entry: ProPresenterEntry,
  address: Address | null,
  context: PaletteContext,
): PaletteAction[] {
  const { uuid, libraryId, name } = entry
  const add = async () => {
    const known = await identified(entry)
    if (known.uuid) context.addToCurrentPlaylist?.(presentationOf(known))
    else toastService.error('Could not read that presentation’s ProPresenter id.')
  }
  const open = async () => {
    const { openProPresenterFileForEditing } = await import('../../interchange/proPresenter/index.ts')
    await openProPresenterFileForEditing({ path: await pathOfEntry(entry, address), name })
  }
  const trigger = () =>
    triggerLibraryPresentation(address!, libraryId!, uuid!).then(
      () => toastService.success('Triggered in ProPresenter'),
      () => toastService.error(`ProPresenter did not show "${name}".`),
    )
  return [
    ...addToPlaylist(presentationOf(entry), context).map((action) => ({ ...action, run: add })),
    { id: 'open-in-editor', label: 'Open in editor', Icon: BrushOutlined, run: open },
    ...(address && uuid && libraryId
      ? [{ id: 'trigger-in-pp', label: 'Trigger in ProPresenter', Icon: PlayArrowOutlined, run: trigger }]
      : []),
  ]
}

function resultOf(entry: ProPresenterEntry, address: Address | null): PaletteResult {
  const { uuid, path, name, libraryName } = entry
  return {
    id: `pp:${path ?? `${entry.libraryId}:${uuid}`}`,
    providerId,
    title: name,
    subtitle: `ProPresenter · ${libraryName}`,
    kind: 'presentation',
    ...(uuid && { presentation: presentationOf(entry) }),
    ...(uuid && address && { thumbnailUrl: originOf(address) + slideThumbnailRoute(uuid, 0) }),
    actions: (context) => proPresenterEntryActions(entry, address, context),
  }
}

export const proPresenterProvider: PaletteProvider = {
  id: providerId,
  label: 'ProPresenter',
  Icon: SlideshowOutlined,
  keywords: ['propresenter', 'pp', 'pro'],
  async search(query, _context, signal) {
    const address = connectedProPresenter(useEditorStore.getState())
    const found = matchingEntries(await listProPresenterEntries(address), query)
    if (signal.aborted) return []
    const kept = query.trim() ? found : found.slice(0, shownWithoutQuery)
    const first = await Promise.all(kept.slice(0, identifiedAtOnce).map(identified))
    return [...first, ...kept.slice(identifiedAtOnce)].map((entry) => resultOf(entry, address))
  },
}
