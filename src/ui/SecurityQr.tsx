import qrcode from "qrcode-generator";
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import { Radius, Spacing } from "./theme";

interface SecurityQrProps {
  value: string;
  /** What the code is for, for screen readers. */
  label: string;
}

/** Side of the code itself, without its frame. */
export const QR_SIZE = 196;
/** Readers need the light border. */
export const QR_MARGIN = Spacing.three;

/** Dark on white in every theme: many readers don't take it the other way round. */
export function SecurityQr({ value, label }: SecurityQrProps) {
  const { path, moduleCount } = useMemo(() => drawn(value), [value]);
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={styles.frame}>
      <Svg width={QR_SIZE} height={QR_SIZE} viewBox={`0 0 ${moduleCount} ${moduleCount}`}>
        <Path d={path} fill="#0B0E17" />
      </Svg>
    </View>
  );
}

function drawn(value: string) {
  const code = qrcode(0, "M");
  code.addData(value);
  code.make();
  const moduleCount = code.getModuleCount();
  let path = "";
  for (let row = 0; row < moduleCount; row++) {
    for (let column = 0; column < moduleCount; column++) {
      if (!code.isDark(row, column)) continue;
      const start = column;
      while (column + 1 < moduleCount && code.isDark(row, column + 1)) column++;
      path += `M${start} ${row}H${column + 1}V${row + 1}H${start}Z`;
    }
  }
  return { path, moduleCount };
}

const styles = StyleSheet.create({
  frame: { alignSelf: "center", backgroundColor: "#FFFFFF", borderRadius: Radius.lg, padding: QR_MARGIN },
});
