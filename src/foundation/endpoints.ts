/*
 * Turns each request the app makes to its service into a typed function, grouped by subject. A
 * call fills ids into the path, shapes the body and passes both to one of five small helpers,
 * which add the HTTP method and hand over to `apiFetch`. Nothing is stored or caught here, so
 * answers and failures go straight to the caller. The token is either left to `apiFetch`, named by
 * the caller, or explicitly null for requests made without a sign-in.
 */
import type {
  AddPasskeyRequest,
  AuthResponse,
  BlocksResponse,
  ChangePasswordRequest,
  CrashReportsRequest,
  CreateInviteResponse,
  CreateReportRequest,
  DeleteAccountRequest,
  DevicesResponse,
  InvitesResponse,
  LoginRequest,
  Me,
  PasskeyOptionsResponse,
  PasskeySignInRequest,
  PasskeysResponse,
  RegisterRequest,
  SocketTicketResponse,
  UpdateDeviceRequest,
  UpdateMeRequest,
  UsersResponse,
} from "../model/account";
import type {
  CallLinksResponse,
  CallLinkTokenResponse,
  CallLinkView,
  CallLinkWaitingListResponse,
  CallLinkWaitingResponse,
  CallTokenResponse,
  CreateCallLinkRequest,
} from "../model/calls";
import type { SendMessageInput } from "../model/clientFrames";
import type {
  CallRangRequest,
  CreateGroupRequest,
  GroupInviteLinkResponse,
  GroupInvitePreview,
  MuteRequest,
  OrganizeRequest,
  SetRoleRequest,
  UpdatePermissionsRequest,
} from "../model/conversations";
import type {
  LinkApproveRequest,
  LinkClaimResponse,
  LinkStartRequest,
  LinkStartResponse,
  LinkView,
} from "../model/deviceLinks";
import type { WhoCan } from "../model/enumerations";
import type {
  ConversationKeysResponse,
  HandoffView,
  KeyBackupPage,
  MyKeysResponse,
  PublishDeviceKeyInput,
  PutKeyBackupInput,
  SealedShare,
  SendHandoffInput,
  SendHandoffResponse,
  UserKeyResponse,
} from "../model/keys";
import type { BlobView, GifsResponse } from "../model/media";
import type {
  CloseFriendsResponse,
  CreateMomentRequest,
  MomentsResponse,
  MomentView,
  MomentViewersResponse,
} from "../model/moments";
import type { PlansResponse } from "../model/plans";
import type { ScheduledMessageView, ScheduledResponse, ScheduleMessageRequest } from "../model/scheduled";
import type { CommunityGroupView, ConversationView, MessageView, ReactionView } from "../model/views";
import { apiFetch, type RequestOptions } from "./api";

/** Lowest `seq` first. */
export interface HistoryPage {
  messages: MessageView[];
  reactions: ReactionView[];
  /** Each still to be checked: a newer app may have sealed it. */
  sealedReactions?: unknown[];
  /**
   * Tells whether another page is worth asking for. As the lowest `seq` comes first, the first
   * message has the one to pass to `messages` as `beforeSeq`.
   */
  hasMore: boolean;
}

/** The requests made before anybody is signed in, or about somebody else's sign-in. */
const WITHOUT_TOKEN = { token: null };

/**
 * The helpers are declared further down. That works because function declarations are hoisted, and
 * nothing is requested until one of these functions is called.
 */
export const api = {
  // Each field may be missing from the answer, so a caller has to treat undefined as a case of its
  // own.
  health: () => get<{ ok?: boolean; passkeys?: boolean; computers?: boolean }>("/healthz", WITHOUT_TOKEN),

  auth: {
    register: (body: RegisterRequest) => post<AuthResponse>("/auth/register", body, WITHOUT_TOKEN),
    login: (body: LoginRequest) => post<AuthResponse>("/auth/login", body, WITHOUT_TOKEN),
    // Token and server are both required, so this request does not depend on which sign-in the app
    // holds at the moment it is sent.
    logout: (token: string, server: string) => post("/auth/logout", undefined, { token, server }),
    socketTicket: (token: string) => post<SocketTicketResponse>("/ws/ticket", undefined, { token }),
    passkeyOptions: () => post<PasskeyOptionsResponse>("/auth/passkey/options", undefined, WITHOUT_TOKEN),
    passkey: (body: PasskeySignInRequest) => post<AuthResponse>("/auth/passkey", body, WITHOUT_TOKEN),
  },

  passkeys: {
    list: () => get<PasskeysResponse>("/me/passkeys"),
    addOptions: (password: string) => post<PasskeyOptionsResponse>("/me/passkeys/options", { password }),
    add: (body: AddPasskeyRequest) => post("/me/passkeys", body),
    // Inside the arrow function, `remove` is the helper at the end of the module and not this
    // property. The same goes for `get` in the groups that have one.
    remove: (id: string) => remove(`/me/passkeys/${id}`),
  },

  me: {
    get: () => get<Me>("/me"),
    update: (body: UpdateMeRequest) => patch<Me>("/me", body),
    devices: () => get<DevicesResponse>("/me/devices"),
    updateCurrentDevice: (body: UpdateDeviceRequest) => put("/me/devices/current", body),
    revokeDevice: (id: string) => remove(`/me/devices/${id}`),
    testPush: () => post("/me/devices/current/test-push"),
    changePassword: (body: ChangePasswordRequest) => post("/me/password", body),
    deleteAccount: (body: DeleteAccountRequest) => post("/me/delete", body),
  },

  users: {
    list: () => get<UsersResponse>("/users"),
  },

  links: {
    // Starting and claiming go without a token, while viewing and approving use a sign-in. The two
    // halves of linking thus come from different sides.
    start: (body: LinkStartRequest) => post<LinkStartResponse>("/links", body, WITHOUT_TOKEN),
    view: (id: string) => get<LinkView>(`/links/${id}`),
    approve: (id: string, body: LinkApproveRequest) => post(`/links/${id}/approve`, body),
    claim: (id: string, claim: string) =>
      post<LinkClaimResponse>(`/links/${id}/claim`, { claim }, WITHOUT_TOKEN),
  },

  keys: {
    /** The app stands closed meanwhile. */
    me: (token?: string) => get<MyKeysResponse>("/keys/me", { token, timeLimitMs: 10_000 }),
    user: (userId: string) => get<UserKeyResponse>(`/keys/users/${userId}`),
    conversation: (id: string) => get<ConversationKeysResponse>(`/conversations/${id}/keys`),
    publishIdentity: (identityKey: string) => put("/keys/identity", { identityKey }),
    publishDevice: (body: PublishDeviceKeyInput) => put("/keys/device", body),
    // Without a cursor the path stays bare. To go on, the caller passes the cursor it was given.
    backup: (cursor?: string) => get<KeyBackupPage>(withQuery("/keys/backup", { cursor })),
    putBackup: (body: PutKeyBackupInput) => put("/keys/backup", body),
    share: (shares: SealedShare[]) => post("/keys/shares", { shares }),
    sendHandoff: (body: SendHandoffInput) => post<SendHandoffResponse>("/keys/handoffs", body),
    handoff: () => get<HandoffView>("/keys/handoffs/current"),
    clearHandoff: () => remove("/keys/handoffs/current"),
  },

  blocks: {
    list: () => get<BlocksResponse>("/blocks"),
    // Blocking and unblocking answer with the same type as `list`, so the caller can take the
    // answer as its new list.
    block: (userId: string) => put<BlocksResponse>(`/blocks/${userId}`),
    unblock: (userId: string) => remove<BlocksResponse>(`/blocks/${userId}`),
  },

  reports: {
    create: (body: CreateReportRequest) => post("/reports", body),
  },

  crashReports: {
    // Rejects when the service refuses. The crash reporter reads the status of that error to
    // choose between dropping the batch and keeping it.
    send: (body: CrashReportsRequest) => post("/crash-reports", body),
  },

  gifs: {
    list: ({ q, offset, lang }: { q?: string; offset?: number; lang?: string }) =>
      get<GifsResponse>(withQuery("/gifs", { q, offset, lang })),
  },

  invites: {
    list: () => get<InvitesResponse>("/invites"),
    // An empty note counts as none: the body is then an empty object, without a `note` field.
    create: (note?: string) => post<CreateInviteResponse>("/invites", note ? { note } : {}),
    revoke: (id: string) => remove(`/invites/${id}`),
  },

  plans: {
    list: (conversationId: string) => get<PlansResponse>(`/conversations/${conversationId}/plans`),
  },

  scheduled: {
    list: () => get<ScheduledResponse>("/scheduled"),
    // Shares its path and method with `reseal`. Only the fields in the body tell the two apart, so
    // this one sends no content.
    reschedule: (id: string, sendAt: string) => patch<ScheduledMessageView>(`/scheduled/${id}`, { sendAt }),
    // An empty `mentions` list is left out just like a missing one, so the body cannot say that
    // there are none any more.
    reseal: (id: string, content: unknown, mentions?: string[]) =>
      patch<ScheduledMessageView>(`/scheduled/${id}`, { content, ...(mentions?.length && { mentions }) }),
    cancel: (id: string) => remove(`/scheduled/${id}`),
    // A promise that resolves does not mean that the message went out: `result` may still be
    // "failed".
    sendNow: (id: string) => post<{ result: "sent" | "failed" }>(`/scheduled/${id}/send`),
  },

  moments: {
    list: () => get<MomentsResponse>("/moments"),
    create: (body: CreateMomentRequest) => post<MomentView>("/moments", body),
    view: (id: string) => post(`/moments/${id}/view`),
    viewers: (id: string) => get<MomentViewersResponse>(`/moments/${id}/views`),
    remove: (id: string) => remove(`/moments/${id}`),
    /** Null takes the reaction back. */
    react: (id: string, emoji: string | null) => put(`/moments/${id}/reaction`, { emoji }),
    closeFriends: () => get<CloseFriendsResponse>("/me/close-friends"),
    // Takes the complete list of ids, not one to add or take away.
    setCloseFriends: (userIds: string[]) => put<CloseFriendsResponse>("/me/close-friends", { userIds }),
  },

  calls: {
    token: (conversationId: string) => post<CallTokenResponse>(`/calls/${conversationId}/token`),
    // The undefined stands in the place of the body, so that the token lands in the options.
    // Without a token given, `apiFetch` gets undefined, which is not the null of `WITHOUT_TOKEN`.
    reject: (conversationId: string, token?: string) =>
      post(`/calls/${conversationId}/reject`, undefined, { token }),
    rang: (conversationId: string, body: CallRangRequest, token?: string) =>
      post(`/calls/${conversationId}/rang`, body, { token }),
  },

  groupInvites: {
    preview: (inviteToken: string) => get<GroupInvitePreview>(`/group-invites/${inviteToken}`),
    join: (inviteToken: string) => post<ConversationView>(`/group-invites/${inviteToken}/join`),
  },

  callLinks: {
    create: (body: CreateCallLinkRequest) => post<CallLinkView>("/call-links", body),
    list: () => get<CallLinksResponse>("/call-links"),
    get: (id: string) => get<CallLinkView>(`/call-links/${id}`),
    // Null is sent as the value of `name`, not left out, so the service can tell a removed name
    // from an untouched one.
    rename: (id: string, sealedName: string | null) =>
      patch<CallLinkView>(`/call-links/${id}`, { name: sealedName }),
    setApproval: (id: string, approval: boolean) => patch<CallLinkView>(`/call-links/${id}`, { approval }),
    remove: (id: string) => remove(`/call-links/${id}`),
    // Succeeds with either of two answers. The caller must find out which one it got before it
    // looks for a token.
    token: (id: string) => post<CallLinkTokenResponse | CallLinkWaitingResponse>(`/call-links/${id}/token`),
    waiting: (id: string) => get<CallLinkWaitingListResponse>(`/call-links/${id}/waiting`),
    // One request serves both decisions, with `admit` false for turning somebody away. `guest`
    // appears in the body only when it is true.
    admit: (id: string, userId: string, admit: boolean, isGuest: boolean) =>
      post(`/call-links/${id}/admit`, { userId, admit, ...(isGuest && { guest: true }) }),
  },

  media: {
    copy: (blobId: string) => post<BlobView>(`/media/${blobId}/copy`),
    deleteSticker: (blobId: string) => remove(`/media/${blobId}`),
  },

  conversations: {
    createDirect: (userId: string) => post<ConversationView>("/conversations/direct", { userId }),
    createGroup: (body: CreateGroupRequest) => post<ConversationView>("/conversations", body),
    delivered: (id: string, seq: number, token?: string) =>
      post(`/conversations/${id}/delivered`, { seq }, { token }),
    // `from` carries token and server together, so that the request can go to a server other than
    // the current one with a token to match.
    stopLiveLocation: (id: string, from?: { token: string; server: string }) =>
      remove(`/conversations/${id}/live-location`, from),

    // This and the next three patch the same path with one field each, so a change to one setting
    // does not send along old values of the others. Where null is allowed, it travels as a value.
    rename: (id: string, name: string) => patch<ConversationView>(`/conversations/${id}`, { name }),
    setPhoto: (id: string, avatarBlobId: string | null) =>
      patch<ConversationView>(`/conversations/${id}`, { avatarBlobId }),
    setExpiry: (id: string, expireSeconds: number | null) =>
      patch<ConversationView>(`/conversations/${id}`, { expireSeconds }),
    setWelcome: (id: string, welcome: string | null) =>
      patch<ConversationView>(`/conversations/${id}`, { welcome }),

    // `shareHistory` is sent only when true, so leaving it out and passing false make the same
    // request.
    addMembers: (id: string, userIds: string[], shareHistory = false) =>
      post<ConversationView>(`/conversations/${id}/members`, {
        userIds,
        ...(shareHistory && { shareHistory }),
      }),
    removeMember: (id: string, userId: string) => remove(`/conversations/${id}/members/${userId}`),
    inviteLink: (id: string) => get<GroupInviteLinkResponse>(`/conversations/${id}/invite-link`),
    newInviteLink: (id: string) => post<GroupInviteLinkResponse>(`/conversations/${id}/invite-link`),
    deleteInviteLink: (id: string) => remove(`/conversations/${id}/invite-link`),
    leave: (id: string) => post(`/conversations/${id}/leave`),

    mute: (id: string, until: MuteRequest["until"], level: MuteRequest["level"]) =>
      put<ConversationView>(`/conversations/${id}/mute`, { until, level }),
    // `alsoRemove` goes out under the name `remove`, and only when true. Otherwise the body holds
    // nothing but `upToSeq`.
    clear: (id: string, upToSeq: number, alsoRemove = false) =>
      put<ConversationView>(`/conversations/${id}/clear`, { upToSeq, ...(alsoRemove && { remove: true }) }),
    setRole: (id: string, userId: string, role: SetRoleRequest["role"]) =>
      put<ConversationView>(`/conversations/${id}/members/${userId}/role`, { role }),
    // The right's name becomes the key of the body, so exactly one permission is named in each
    // request. The type of `right` limits it to keys that the request knows.
    setPermission: (id: string, right: keyof UpdatePermissionsRequest, value: WhoCan) =>
      patch<ConversationView>(`/conversations/${id}/permissions`, { [right]: value }),
    organize: (id: string, body: OrganizeRequest) =>
      put<ConversationView>(`/conversations/${id}/organize`, body),

    communityGroups: (id: string) =>
      get<{ groups: CommunityGroupView[] }>(`/conversations/${id}/community/groups`),
    // Membership is the existence of this path: PUT creates it, DELETE takes it away. Both resolve
    // without a value, so the caller gets no updated view from here.
    setInCommunity: (communityId: string, groupId: string, isIn: boolean) => {
      const path = `/conversations/${communityId}/community/groups/${groupId}`;
      return isIn ? put(path) : remove(path);
    },
    // Takes the id of the group to be joined, not that of its community.
    joinFromCommunity: (groupId: string) =>
      post<ConversationView>(`/conversations/${groupId}/community/join`),

    schedule: (id: string, body: ScheduleMessageRequest) =>
      post<ScheduledMessageView>(`/conversations/${id}/scheduled`, body),
    messages: (id: string, beforeSeq: number | undefined, limit: number) => {
      // Compared with undefined and not just tested for truth, so a zero is sent: limit 30 and
      // `beforeSeq` 0 give "?limit=30&beforeSeq=0". `withQuery` would drop it.
      const before = beforeSeq === undefined ? "" : `&beforeSeq=${beforeSeq}`;
      return get<HistoryPage>(`/conversations/${id}/messages?limit=${limit}${before}`);
    },
    /** The way out for a message that the socket could not deliver. */
    send: ({ conversationId, ...message }: SendMessageInput) =>
      post<{ message: MessageView }>(`/conversations/${conversationId}/messages`, message),
  },
};

/**
 * What a caller may choose about the sign-in. Method and body are not part of it, so these options
 * cannot replace what `post` and `remove` set.
 */
type TokenChoice = Pick<RequestOptions, "token" | "server">;

/**
 * `Answer` is the caller's word for what comes back; nothing here checks the reply against it.
 * Only this helper accepts a time limit.
 */
function get<Answer>(path: string, options?: TokenChoice & Pick<RequestOptions, "timeLimitMs">) {
  return apiFetch<Answer>(path, options);
}

/**
 * Without a type argument the answer is void, which keeps callers from using a reply that nobody
 * described.
 */
function post<Answer = void>(path: string, body?: unknown, options?: TokenChoice) {
  return apiFetch<Answer>(path, { method: "POST", body, ...options });
}

/**
 * Takes no options, so a PUT cannot name its own token or server. `patch` is the same.
 */
function put<Answer = void>(path: string, body?: unknown) {
  return apiFetch<Answer>(path, { method: "PUT", body });
}

function patch<Answer>(path: string, body: unknown) {
  return apiFetch<Answer>(path, { method: "PATCH", body });
}

/**
 * Not called `delete`, as that is a reserved word.
 */
function remove<Answer = void>(path: string, options?: TokenChoice) {
  return apiFetch<Answer>(path, { method: "DELETE", ...options });
}

/** Empty and zero values are left out: they ask for what the service gives anyway. */
function withQuery(path: string, values: Record<string, string | number | undefined>) {
  // Drops undefined, "" and 0 alike. For "/gifs" with q "hi there", offset 0 and lang "de", the
  // result is "/gifs?q=hi%20there&lang=de".
  const pairs = Object.entries(values).filter(([, value]) => value);
  // Only values are encoded, so names must be fit for a URL as they are. The fallback satisfies
  // the type checker, which does not see that undefined was filtered out.
  const query = pairs.map(([name, value]) => `${name}=${encodeURIComponent(value ?? "")}`).join("&");
  return query ? `${path}?${query}` : path;
}
