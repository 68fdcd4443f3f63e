import { createElement, type ComponentType, type ReactElement } from 'react'

/** A place in a screen for a part of an area that stands above it. The roof fills it before anything is shown. */
export interface Slot<Props> {
  (props: Props): ReactElement
  fill(Part: ComponentType<Props>): void
}

export function slot<Props extends object = object>(name: string): Slot<Props> {
  let Filled: ComponentType<Props> | undefined
  const Place = (props: Props) => {
    if (!Filled) throw new Error(`Nothing fills the slot for ${name}.`)
    return createElement(Filled, props)
  }
  return Object.assign(Place, { fill: (Part: ComponentType<Props>) => void (Filled = Part) })
}
