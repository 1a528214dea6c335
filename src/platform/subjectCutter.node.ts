import type { SubjectCutter } from "./fileContracts";

export const subjectCutter: SubjectCutter | null = null;
