export { PhraseCheckScreen as default } from "../auth/keys/PhraseCheckScreen";
