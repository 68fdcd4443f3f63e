import InterestsOutlined from '@mui/icons-material/InterestsOutlined'
import LibraryAddOutlined from '@mui/icons-material/LibraryAddOutlined'
import type { PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'

const providerId = 'icons'
const mostIcons = 12

export const iconProvider: PaletteProvider = {
  id: providerId,
  label: 'Icons',
  Icon: InterestsOutlined,
  keywords: ['icon', 'symbol'],
  minQueryLength: 2,
  async search(query, { insertIconOnCanvas }) {
    if (!insertIconOnCanvas) return []
    const { iconDisplayName, iconSvgMarkup, searchIcons } = await import('../../layers/icons/icons.ts')
    return searchIcons(query, mostIcons).map(({ pack, name, matchedAlias }): PaletteResult => ({
      id: `${pack}:${name}`,
      providerId,
      title: iconDisplayName(name),
      subtitle: iconDisplayName(pack) + (matchedAlias ? ` · also "${matchedAlias}"` : ''),
      thumbnailUrl: `data:image/svg+xml,${encodeURIComponent(iconSvgMarkup(pack, name, { color: '#e0e0e0' }) ?? '')}`,
      kind: 'icon',
      actions: ({ insertIconOnCanvas: insert }) =>
        insert
          ? [{ id: 'insert', label: 'Insert as new layer', Icon: LibraryAddOutlined, run: () => insert(pack, name) }]
          : [],
    }))
  },
}
