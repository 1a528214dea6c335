import type { AppRun } from "../machine/AppRun";
import type { Answers } from "../machine/nativeModules";
import { animations } from "./animations";
import { appFacts } from "./appFacts";
import { appIcon } from "./appIcon";
import { assets } from "./assets";
import { awake } from "./awake";
import { callDevice } from "./callDevice";
import { calls } from "./calls";
import { camera } from "./camera";
import { clipboard } from "./clipboard";
import { cryptography } from "./cryptography";
import { database } from "./database";
import { deviceLock } from "./deviceLock";
import { documents } from "./documents";
import { files } from "./files";
import { gestures } from "./gestures";
import { lifecycle } from "./lifecycle";
import { network } from "./network";
import { nitro } from "./nitro";
import { notifications } from "./notifications";
import { pictures } from "./pictures";
import { places } from "./places";
import { secrets } from "./secrets";
import { sounds } from "./sounds";
import { speech } from "./speech";
import { stickers } from "./stickers";
import { systemBars } from "./systemBars";
import { videos } from "./videos";
import { views } from "./views";

/** Each answers for the libraries of one subject. */
const SUBJECTS = [
  animations,
  appFacts,
  appIcon,
  assets,
  awake,
  callDevice,
  calls,
  camera,
  clipboard,
  cryptography,
  database,
  deviceLock,
  documents,
  files,
  gestures,
  lifecycle,
  network,
  nitro,
  notifications,
  pictures,
  places,
  secrets,
  sounds,
  speech,
  stickers,
  systemBars,
  videos,
  views,
];

export function answersOf(app: AppRun): Answers {
  const all: Answers = {};
  for (const subject of SUBJECTS) {
    for (const [module, answers] of Object.entries(subject(app))) {
      all[module] = module in all ? { ...all[module], ...answers } : answers;
    }
  }
  return all;
}
