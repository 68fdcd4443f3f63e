/** What a session wants from areas that join it later. */
export const collabPorts = {
  /** Only the product's own staff sees the mode for its web site. */
  mayShowWebsite: (): boolean => false,
}
export function joinCollabPorts(parts: Partial<typeof collabPorts>): void {
  Object.assign(collabPorts, parts)
}
