/*
 * Defines the "projects" page: an introduction and a card for each project, or a single
 * placeholder when there are none.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { EmptyState } from "../lists/list-page.tsx";
import { ProjectCard } from "../projects/project-card.tsx";
import type { SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "projects",
  entries({ settings: { projects } }) {
    // Used for the placeholder and for every project, so the same search words work in both cases.
    const keywords = translate("settings.projects.emptyKeywords");
    if (projects.length === 0) {
      const node = <EmptyState>{translate("settings.projects.emptyBody")}</EmptyState>;
      return [
        {
          id: "projects-empty",
          title: translate("settings.projects.emptyTitle"),
          keywords,
          isSelfTitled: true,
          node,
        },
      ];
    }
    // The introduction has only texts, hence no node. Ids are built from the path, so two projects
    // with the same name but different paths stay distinct.
    return [
      {
        id: "projects-intro",
        title: translate("settings.projects.introTitle"),
        description: translate("settings.projects.introDesc"),
        keywords: translate("settings.projects.introKeywords"),
        node: undefined,
      },
      ...projects.map((project) => ({
        id: `project-${project.path}`,
        title: project.name,
        description: project.path,
        keywords,
        isSelfTitled: true,
        node: <ProjectCard project={project} />,
      })),
    ];
  },
};
