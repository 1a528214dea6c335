import { requireOptionalNativeModule } from "expo";
import type { SubjectCutter } from "./fileContracts";

export const subjectCutter = requireOptionalNativeModule<SubjectCutter>("TolvexStickerMaker");
