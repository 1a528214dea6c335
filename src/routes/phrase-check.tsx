export { PhraseCheckScreen as default } from "../auth/PhraseCheckScreen";
