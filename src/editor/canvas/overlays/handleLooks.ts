/** With their place on the box, from 0 to 1. */
export const resizeHandles = [
  ['nw', 0, 0, 'nwse-resize'],
  ['n', 0.5, 0, 'ns-resize'],
  ['ne', 1, 0, 'nesw-resize'],
  ['e', 1, 0.5, 'ew-resize'],
  ['se', 1, 1, 'nwse-resize'],
  ['s', 0.5, 1, 'ns-resize'],
  ['sw', 0, 1, 'nesw-resize'],
  ['w', 0, 0.5, 'ew-resize'],
] as const

const turnPicture = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" fill="none" stroke-linecap="round" stroke-linejoin="round"><g id="a" stroke="#fff" stroke-width="4.5"><path d="M5 12a7 7 0 1 1 3 5.7M5 12l-2.5-3M5 12l3.4-2"/></g><g stroke="#111" stroke-width="2"><path d="M5 12a7 7 0 1 1 3 5.7M5 12l-2.5-3M5 12l3.4-2"/></g></svg>',
)
export const turnCursor = `url("data:image/svg+xml,${turnPicture}") 12 12, grab`
