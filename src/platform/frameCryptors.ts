import {
  type RTCRtpReceiver as Receiver,
  RTCDataPacketCryptorFactory,
  RTCFrameCryptorAlgorithm,
  RTCFrameCryptorFactory,
  type RTCRtpSender as Sender,
} from "@livekit/react-native-webrtc";
import type { FrameCryptors } from "./frameCryptorContract";

const AES = RTCFrameCryptorAlgorithm.kAesGcm;

export const frameCryptors: FrameCryptors = {
  createRing({ salt, slots, clearMark }) {
    const keys = RTCFrameCryptorFactory.createDefaultKeyProvider({
      ...{
        sharedKey: true,
        ratchetSalt: salt,
        ratchetWindowSize: 0,
        failureTolerance: -1,
        keyRingSize: slots,
      },
      ...{ uncryptedMagicBytes: clearMark, discardFrameWhenCryptorNotReady: true },
    });
    return {
      setKey: (key, slot) => keys.setSharedKey(key, slot),
      // The library's own classes stand behind those of the browser's types.
      forSender: (userId, sender) =>
        RTCFrameCryptorFactory.createFrameCryptorForRtpSender(userId, sender as unknown as Sender, AES, keys),
      forReceiver: (userId, receiver) =>
        RTCFrameCryptorFactory.createFrameCryptorForRtpReceiver(
          userId,
          receiver as unknown as Receiver,
          AES,
          keys,
        ),
      forPackets: () => RTCDataPacketCryptorFactory.createDataPacketCryptor(AES as never, keys),
      dispose: () => keys.dispose(),
    };
  },
};
