import { commandsProvider } from './commandsProvider.ts'
import { libraryProvider } from './libraryProvider.ts'
import { mediaProvider } from './mediaProvider.ts'
import { proPresenterProvider } from './proPresenterProvider.ts'
import { scriptureProvider } from './scriptureProvider.ts'
import type { PaletteProvider } from '../../ui/palette/types.ts'
import { stockPhotoProvider } from './stockPhotoProvider.ts'
import { iconProvider } from './iconProvider.ts'

/** In the order of the groups. An area that can be searched adds its own. */
export const paletteProviders: readonly PaletteProvider[] = [
  libraryProvider,
  mediaProvider,
  proPresenterProvider,
  scriptureProvider,
  commandsProvider,
  iconProvider,
  stockPhotoProvider,
]
