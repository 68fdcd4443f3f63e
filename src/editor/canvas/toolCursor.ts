const cursors: Record<string, string> = {
  hand: 'grab',
  pan: 'grab',
  draw: 'crosshair',
  pen: 'crosshair',
  shape: 'crosshair',
  frame: 'crosshair',
  text: 'text',
  // The brush's outline takes their place.
  'mask-brush': 'none',
  'mask-eraser': 'none',
  'mask-gradient': 'crosshair',
  'mask-wand': 'crosshair',
  'select-rect': 'crosshair',
  'select-ellipse': 'crosshair',
  'select-lasso': 'crosshair',
  'select-polygon': 'crosshair',
  'select-smart': 'crosshair',
}
export const canvasToolCursor = (tool: string): string => cursors[tool] ?? 'default'
