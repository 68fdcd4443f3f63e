/** How many pieces a picture can be separated into. */
export const SEPARATE_LAYERS_MIN_LAYERS = 2
export const SEPARATE_LAYERS_MAX_LAYERS = 8
export const SEPARATE_LAYERS_DEFAULT_LAYERS = 4
