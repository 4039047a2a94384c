import { type ReactNode, StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import "../base/theme.css";
import { Button, IconButton } from "../base/controls/button.tsx";
import { ConfirmDialog } from "../base/controls/confirm-dialog.tsx";
import { ContextMenuPopup } from "../base/controls/context-menu.tsx";
import { Dropdown } from "../base/controls/dropdown.tsx";
import * as icons from "../base/controls/icons.tsx";
import { CountBadge, Dot, KeyCap, Pill, Tag } from "../base/controls/marks.tsx";
import { PromptDialog } from "../base/controls/prompt-dialog.tsx";
import { Spinner } from "../base/controls/spinner.tsx";
import { TextField } from "../base/controls/text-field.tsx";
import { LocaleProvider } from "../base/state/locale.tsx";
import styles from "./controls.module.css";

/* Every shared control in every state on one page, for looking. Only development builds hold it. */

const looks = ["plain", "primary", "danger", "tinted", "quiet", "link", "add"] as const;
const options = [
  { value: "fast", label: "Swift", hint: "Quick answers for small changes" },
  { value: "deep", label: "Scholar", hint: "Thinks longer before it acts" },
  { value: "off", label: "Retired", disabled: true },
];

function Gallery() {
  const [choice, setChoice] = useState("fast");
  const [open, setOpen] = useState<"menu" | "prompt" | "confirm">();
  const close = () => setOpen(undefined);
  return (
    <div className={styles.page}>
      <Section title="Buttons">
        {looks.map((look) => (
          <Button key={look} look={look} icon={look === "add" && <icons.PlusIcon size={13} />}>
            {look}
          </Button>
        ))}
        <Button disabled>disabled</Button>
        <Button look="primary" isBusy disabled>
          busy
        </Button>
        <Button isSmall>small</Button>
        <Button isSmall look="primary">
          small
        </Button>
      </Section>
      <Section title="Icon buttons">
        <IconButton label="Panel">
          <icons.PanelIcon />
        </IconButton>
        <IconButton label="Panel" aria-pressed>
          <icons.PanelIcon />
        </IconButton>
        <IconButton label="Panel" disabled>
          <icons.PanelIcon />
        </IconButton>
        <IconButton label="More" isSmall>
          <icons.MoreIcon size={14} />
        </IconButton>
        <Spinner />
      </Section>
      <Section title="Marks">
        <Pill>Neutral</Pill>
        <Pill tone="accent">Connected</Pill>
        <Pill tone="warning">Waiting</Pill>
        <Pill tone="danger">Refused</Pill>
        <Tag>stdio</Tag>
        <CountBadge count={3} />
        <CountBadge count={128} />
        {(["running", "waiting", "unread", "done", "on", "off", "error"] as const).map((state) => (
          <Dot key={state} state={state} label={state} />
        ))}
        <span>
          <KeyCap isModifier>Ctrl</KeyCap> <KeyCap>K</KeyCap>
        </span>
      </Section>
      <Section title="Fields">
        <TextField placeholder="A name" aria-label="Name" className={styles.field} />
        <TextField isCode defaultValue="src/**/*.ts" aria-label="Pattern" className={styles.field} />
        <TextField aria-invalid defaultValue="not valid" aria-label="Wrong" className={styles.field} />
        <Dropdown label="Model" value={choice} options={options} onChange={setChoice} direction="down" />
        <Dropdown
          look="field"
          searchable
          label="Model"
          value={choice}
          options={options}
          onChange={setChoice}
          direction="down"
          footer={{ label: "Manage models…", onSelect: close }}
        />
      </Section>
      <Section title="Popups">
        <Button onClick={() => setOpen("menu")}>Context menu</Button>
        <Button onClick={() => setOpen("prompt")}>Prompt</Button>
        <Button onClick={() => setOpen("confirm")}>Confirmation</Button>
      </Section>
      <Section title="Icons">
        {Object.entries(icons).map(([name, Icon]) => (
          <span key={name} title={name}>
            <Icon />
          </span>
        ))}
      </Section>
      {open === "menu" && (
        <ContextMenuPopup
          x={300}
          y={320}
          onClose={close}
          items={[
            { label: "Rename", icon: <icons.PencilIcon size={14} />, hint: "F2", onSelect: close },
            { label: "Pin", icon: <icons.PinIcon size={14} />, onSelect: close },
            { label: "Open in new window", disabled: true, onSelect: close },
            { kind: "separator" },
            { label: "Delete", icon: <icons.TrashIcon size={14} />, danger: true, onSelect: close },
          ]}
        />
      )}
      {open === "prompt" && (
        <PromptDialog
          title="Rename task"
          label="Title"
          initial="Fix the build"
          onSubmit={close}
          onCancel={close}
        />
      )}
      {open === "confirm" && (
        <ConfirmDialog
          title="Delete task?"
          body="“Fix the build” and its conversation history will be moved to the Trash."
          confirmLabel="Move to Trash"
          danger
          onConfirm={async () => close()}
          onCancel={close}
        />
      )}
    </div>
  );
}

function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h2>{title}</h2>
      <div className={styles.row}>{children}</div>
    </section>
  );
}

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <StrictMode>
      <LocaleProvider>
        <Gallery />
      </LocaleProvider>
    </StrictMode>,
  );
}
