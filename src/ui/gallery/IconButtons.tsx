/*
 * Shows icon buttons in three rows: each variant, the same ones disabled, and one icon in five
 * sizes.
 */
import { IconButton } from "../IconButton";
import { Row } from "./Row";

/**
 * `as const` keeps the exact words as types, which the `variant` prop needs; plain strings would
 * not fit.
 */
const variants = ["surface", "glass", "plain", "accent", "danger"] as const;

export function IconButtons() {
  return (
    <>
      <Row>
        {variants.map((variant) => (
          <IconButton key={variant} icon="camera" variant={variant} accessibilityLabel={variant} />
        ))}
      </Row>
      <Row>
        {variants.map((variant) => (
          <IconButton key={variant} icon="camera" variant={variant} accessibilityLabel={variant} disabled />
        ))}
      </Row>
      <Row>
        {[28, 38, 44, 56, 72].map((size) => (
          <IconButton key={size} icon="close" size={size} accessibilityLabel={`Close, ${size} points`} />
        ))}
      </Row>
    </>
  );
}
