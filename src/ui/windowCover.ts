import { type ComponentType, createElement } from "react";

let Cover: ComponentType | null = null;

/** What the app lock lays over everything. */
export function setWindowCover(component: ComponentType) {
  Cover = component;
}

/**
 * The last child of every `Modal`: those are windows of their own above the app's, so that the lock screen there
 * would leave them open to anybody.
 */
export function WindowCover() {
  return Cover && createElement(Cover);
}
